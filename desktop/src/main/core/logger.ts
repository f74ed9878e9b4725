/** One line an event, on standard output. Nothing secret gets into a line. */
import { scrub, scrubData } from "./secret-scrubber.ts";

const RANK = { debug: 10, info: 20, warn: 30, error: 40 };

export type LogLevel = keyof typeof RANK;

export interface Logger {
  debug(message: string, data?: unknown): void;
  info(message: string, data?: unknown): void;
  warn(message: string, data?: unknown): void;
  error(message: string, data?: unknown): void;
  /** A logger whose scope is this one's, a colon and the name. */
  child(name: string): Logger;
}

/**
 * Whoever runs Torvel from its sources is told of troubles only, or of all from the level that
 * TORVEL_LOG names.
 */
export function chooseLogLevel(packaged: boolean, asked: string | undefined): LogLevel {
  if (packaged) return "info";
  return asked && Object.hasOwn(RANK, asked) ? (asked as LogLevel) : "warn";
}

export function createLogger(
  scope = "main",
  minLevel: LogLevel = "info",
  sink: (line: string) => void = (line) => void process.stdout.write(`${line}\n`),
): Logger {
  function write(level: LogLevel, message: string, data: unknown): void {
    if (RANK[level] < RANK[minLevel]) return;
    const time = new Date().toISOString();
    sink(`${time} ${level.toUpperCase()} [${scope}] ${scrub(message)}${dataPart(data)}`);
  }

  return {
    debug: (message, data) => write("debug", message, data),
    info: (message, data) => write("info", message, data),
    warn: (message, data) => write("warn", message, data),
    error: (message, data) => write("error", message, data),
    child: (name) => createLogger(`${scope}:${name}`, minLevel, sink),
  };
}

function dataPart(data: unknown): string {
  if (!data) return "";
  try {
    return ` ${scrub(JSON.stringify(scrubData(data)))}`;
  } catch {
    return " [unserialisable data]";
  }
}
