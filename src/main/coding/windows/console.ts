/*
 * Reads, types into and focuses console windows by running a helper program once per request. Each
 * method checks its input, sends a subcommand through one shared function and interprets the last
 * JSON object printed. Failures come back as null, false or an error code, and no state is kept
 * between calls.
 */
import { stripVTControlCharacters } from 'node:util'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { asObject, type JsonObject, parseJson } from '../../../shared/util/json.ts'

const CONSOLE_READ_LINES = 400
const CONSOLE_WRITE_MAX = 20_000
const READ_TIMEOUT_MS = 4000
const WRITE_TIMEOUT_MS = 6000
const OUTPUT_MAX_BYTES = 4 * 1024 * 1024

/** Runs the native helper. Returns its output, or null when it can't run. */
type RunConsole = (
  args: readonly string[],
  input: string | undefined,
  timeoutMs: number,
) => Promise<string | null>

export type WinConsole = ReturnType<typeof createWinConsole>

/**
 * Rejects 0, negatives, fractions and NaN before a helper is started.
 */
const isPid = (pid: number) => Number.isInteger(pid) && pid > 0

/** The last JSON object of an output, which warnings may precede. */
const lastReply = (output: string | null): JsonObject | null | undefined =>
  (output ?? '')
    .split('\n')
    .map((line) => asObject(parseJson(line)))
    .findLast(Boolean)

/** Reads, types into and focuses a console window by the process in it. */
export function createWinConsole(run: RunConsole) {
  // A rejected run is treated like one without output, so callers see a missing reply instead of
  // an exception.
  const ask = async (args: readonly (string | number)[], timeoutMs: number, input?: string) =>
    lastReply(await run(['console', ...args.map(String)], input, timeoutMs).catch(() => null))

  return {
    async read(pid: number): Promise<string | null> {
      const reply = isPid(pid) ? await ask(['read', pid, CONSOLE_READ_LINES], READ_TIMEOUT_MS) : undefined
      return reply?.ok === true && typeof reply.text === 'string'
        ? stripVTControlCharacters(reply.text).trimEnd()
        : null
    },

    async write(pid: number, text: string, enter: boolean): Promise<boolean> {
      // Empty text is allowed only with enter, which submits what is already typed. Text over the
      // limit is refused whole, not cut.
      if (!isPid(pid) || text.length > CONSOLE_WRITE_MAX || (!text && !enter)) return false
      // The text travels as JSON on standard input, so line breaks and quotes need no argument
      // escaping.
      return (await ask(['write', pid], WRITE_TIMEOUT_MS, JSON.stringify({ text, enter })))?.ok === true
    },

    async focus(pid: number, title = ''): Promise<{ ok: boolean; error?: string }> {
      if (!isPid(pid)) return { ok: false, error: 'no_tab' }
      // An empty title is left out rather than passed as an empty argument.
      const reply = await ask(['focus', pid, ...(title ? [title] : [])], WRITE_TIMEOUT_MS)
      if (!reply) return { ok: false, error: 'helper_failed' }
      return reply.ok === true ? { ok: true } : { ok: false, error: `${reply.error ?? 'focus_failed'}` }
    },
  }
}

/** The console of the native helper, which is started without a shell. */
export const realWinConsole = (
  os: Pick<OperatingSystem, 'run'>,
  helperPath: () => string | null,
): WinConsole =>
  createWinConsole(async (args, input, timeoutMs) => {
    const path = helperPath()
    if (!path) return null
    const { code, stdout } = await os.run(path, args, { timeoutMs, input, maxBytes: OUTPUT_MAX_BYTES })
    // Output counts even after a failing exit code, so a reply such as
    // {"ok":false,"error":"no_tab"} with code 1 still reaches focus with its reason.
    return stdout.trim() || code === 0 ? stdout : null
  })
