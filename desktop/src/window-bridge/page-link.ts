/** The page's end of the link to the main process. */
import { PAGE_LINK } from "@torvel/contracts/page-link";
import type { FromPage, PageServices, PageStart, ToPage } from "@torvel/contracts/page-link";

export interface PageLink {
  request(channel: string, message: unknown): Promise<unknown>;
  post(channel: string, message: unknown): void;
  onEvent(channel: string, listener: (payload: unknown) => void): void;
  /** The files' full paths, "" for a file that has none. */
  pathsOf(files: File[]): Promise<string[]>;
  tellState(state: { focused: boolean; dark: boolean }): void;
}

export function openPageLink(
  start: Pick<PageStart, "send">,
  services: Partial<PageServices> = {},
): PageLink {
  // Each question that still waits for its answer, by id. `receive` takes the entry out as it
  // settles it, so a second answer to the same id finds nothing and is dropped.
  const pending = new Map<
    number,
    { resolve: (result: unknown) => void; reject: (error: Error) => void }
  >();
  // Held only while a `pathsOf` question is open, so that the main process can fetch each file
  // through `file(id, index)`.
  const filesById = new Map<number, File[]>();
  const listenersByChannel = new Map<string, ((payload: unknown) => void)[]>();
  let lastId = 0;

  function say(message: FromPage): void {
    start.send(JSON.stringify(message));
  }

  function ask(message: (id: number) => FromPage): Promise<unknown> {
    lastId += 1;
    const id = lastId;
    // The entry is stored before the message goes out, so even an answer that comes back at once
    // finds its promise.
    return new Promise((resolve, reject) => {
      pending.set(id, { resolve, reject });
      say(message(id));
    });
  }

  function receive(text: string): void {
    for (const item of JSON.parse(text) as ToPage[]) {
      if (item.kind === "event") {
        for (const listener of listenersByChannel.get(item.channel) ?? []) listener(item.payload);
        continue;
      }
      const call = pending.get(item.id);
      pending.delete(item.id);
      if (item.kind === "answer") call?.resolve(item.result);
      else call?.reject(new Error(item.message));
    }
  }

  // Defined without flags, the property can be neither replaced nor deleted, and a second
  // `openPageLink` in the same page throws. `receive` and `file` come after the spread, so no
  // service can take their place.
  Object.defineProperty(globalThis, Symbol.for(PAGE_LINK), {
    value: Object.freeze({
      ...services,
      receive,
      file: (id: number, index: number) => filesById.get(id)?.[index],
    }),
  });

  return {
    request: (channel, message) => ask((id) => ({ kind: "request", id, channel, message })),
    post: (channel, message) => say({ kind: "post", channel, message }),
    onEvent(channel, listener) {
      listenersByChannel.set(channel, [...(listenersByChannel.get(channel) ?? []), listener]);
    },
    async pathsOf(files) {
      // Must equal the id that `ask` takes next: with `lastId` at 4 both get 5. Nothing may be
      // awaited in between, or another question could take the number.
      const id = lastId + 1;
      filesById.set(id, files);
      try {
        // The `await` matters: without it `finally` would drop the files before the answer came.
        return (await ask(() => ({ kind: "paths", id, count: files.length }))) as string[];
      } finally {
        filesById.delete(id);
      }
    },
    tellState: (state) => say({ kind: "state", ...state }),
  };
}
