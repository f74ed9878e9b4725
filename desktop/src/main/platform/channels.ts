/** The named channels on which pages speak to the main process, and who answers them. */
import type { Channels, Sender } from "./types.ts";

export interface ChannelTable {
  channels: Channels;
  /** Fails when nobody answers the channel. */
  request(channel: string, message: unknown, from: Sender): Promise<unknown>;
  post(channel: string, message: unknown, from: Sender): void;
  /** What a page finds ready when it loads, by channel. */
  answersAtLoad(pageId: number): Record<string, unknown>;
}

export function createChannelTable(): ChannelTable {
  const answerers = new Map<string, Parameters<Channels["answer"]>[1]>();
  const takers = new Map<string, Parameters<Channels["take"]>[1]>();
  const loaders = new Map<string, Parameters<Channels["atLoad"]>[1]>();
  return {
    channels: {
      answer: (name, f) => void answerers.set(name, f),
      take: (name, f) => void takers.set(name, f),
      atLoad: (name, f) => void loaders.set(name, f),
    },
    async request(channel, message, from) {
      const answerer = answerers.get(channel);
      if (!answerer) throw new Error(`Nobody answers the channel ${channel}`);
      return answerer(message, from);
    },
    post: (channel, message, from) => takers.get(channel)?.(message, from),
    answersAtLoad: (pageId) =>
      Object.fromEntries([...loaders].map(([name, f]) => [name, f(pageId)])),
  };
}
