/*
 * Turns the arguments of app and window commands into calls of the back, and wraps the results in
 * replies. Some commands take options, some take bare numbers in a fixed order, and a few accept
 * both. A window number of 0 stands for an unknown window, and then the request names only the
 * process. `windowframes` and `setwindowframe` depend on each other: the index that one gives out
 * is looked up by the other, so both must list and filter windows in the same way.
 */
import type { HelperReplies } from '../../../shared/desktop/helper/commands.ts'
import type { Apps, Back, WindowChanges, Windows } from '../back.ts'
import { type Command, type Commands, frameOf, numbersOf, Refusal, readOptions } from './command.ts'

export const createAppCommands = (apps: Apps, { microphoneUse }: Pick<Back, 'microphoneUse'>): Commands => ({
  frontapp: async () => ({ ok: true, ...(await apps.front()) }),
  runningapps: async () => ({ ok: true, ...(await apps.running()) }),
  /** An app for calls in front is a sign too, where the system doesn't tell who uses the microphone. */
  async meeting({ args }) {
    // On Windows, no app is in front for a moment when one closes.
    const front = await apps.front().catch(() => undefined)
    // '71,80' becomes [71, 80]. Without the option the list is [0], as `Number('')` is 0.
    const own = (readOptions(args).options['exclude-pids'] ?? '').split(',').map(Number)
    const use = await microphoneUse?.().catch(() => undefined)
    // One excluded ancestor is enough, so a process that an excluded app started doesn't count as
    // another app.
    const isOther = ({ pid, ancestors }: { pid: number; ancestors: readonly number[] }) =>
      ![pid, ...ancestors].some((each) => own.includes(each))
    // `mic` is left out when nothing is known about the microphone. `other` is null when the
    // device's use is known but not who records.
    return {
      ok: true,
      ...(use && { mic: { other: use.recorders?.some(isOther) ?? null, device: use.device } }),
      ...(front && { front: front.name, ...(front.bundle && { frontBundle: front.bundle }) }),
    }
  },
})

/** The commands that list windows and bring them forward. */
export function createWindowCommands(windows: Windows): Commands {
  const list: Command<HelperReplies['listwindows']> = async ({ args }) => ({
    ok: true,
    ...(await windows.list(!args.includes('--no-ax-probe'))),
  })

  /** A Mac's callers use options, those of Windows two numbers. */
  const raise: Command<HelperReplies['raise']> = async ({ args }) => {
    // An option wins over the bare number in its place, so an `id` of 5 and a `pid` of 80 given as
    // options ask for the same as `5 80`.
    const { options, rest } = readOptions(args)
    const { id = rest[0] ?? '0', pid = rest[1], x, y, w, h } = options
    const [number, process] = numbersOf([id, pid]) as [number, number]
    // The options are still text here, so a '0' counts as given and a frame at the origin works.
    // If one of the four is missing, the others are ignored.
    const at = x && y && w && h ? { at: frameOf([x, y, w, h]) } : {}
    return { ok: true, ...(await windows.raise({ pid: process, ...(number && { id: number }), ...at })) }
  }

  return {
    windows: list,
    listwindows: list,
    displays: async () => ({ ok: true, ...(await windows.displays()) }),
    frontwindow: async () => ({ ok: true, ...(await windows.front()) }),
    raisewindow: raise,
    raise,
    async windowframes() {
      // A window stays in the list where the system doesn't tell whether it is on screen.
      const shown = (await windows.list(false)).windows.filter(({ onScreen }) => onScreen !== false)
      // The index counts the earlier windows of the same process: for the processes 80, 71, 80 it
      // is 0, 0, 1.
      return shown.map(({ pid, app, x, y, w, h, display }, at) => ({
        pid,
        app,
        index: shown.slice(0, at).filter((window) => window.pid === pid).length,
        x,
        y,
        w,
        h,
        display,
      }))
    },
  }
}

export function createWindowChangeCommands(
  changes: WindowChanges,
  { system, windows }: Pick<Back, 'system' | 'windows'>,
): Commands {
  const windowOf = (args: readonly string[]) => {
    const [id, pid] = numbersOf(args.slice(0, 2)) as [number, number]
    return { pid, ...(id && { id }) }
  }

  return {
    async movewindow({ args }) {
      const { options, rest } = readOptions(args)
      // Windows' callers name the window first, by 0 where they don't know it, and those of a Mac by an option.
      const words = system === 'win32' ? rest : [options.id ?? '0', ...rest]
      // With the window's number put first, both systems have the same order: number, process,
      // four words for the new frame and, from the seventh on, four more for `at`. A Mac's `80 0 0
      // 800 600` becomes `0 80 0 0 800 600`.
      const at = words.length >= 10 ? { at: frameOf(words.slice(6)) } : {}
      return { ok: true, ...(await changes.move({ ...windowOf(words), ...at }, frameOf(words.slice(2)))) }
    },
    async setwindowframe({ args }) {
      const [pid, index] = numbersOf(args.slice(0, 2)) as [number, number]
      // The list is read anew, so an index fits only while the process's windows keep the order
      // they had in `windowframes`. An index past the end refuses, as does a back without
      // `windows`.
      const shown = (await windows?.list(false))?.windows.filter((window) => window.onScreen !== false)
      const window = shown?.filter((each) => each.pid === pid)[index]
      if (!window) throw new Refusal('window-not-found')
      return { ok: true, ...(await changes.move({ pid, id: window.id }, frameOf(args.slice(2, 6)))) }
    },
    async windowstate({ args }) {
      // Any other word, or none, restores the window.
      const state = args[2] === 'minimize' || args[2] === 'maximize' ? args[2] : 'restore'
      return { ok: true, ...(await changes.setState(windowOf(args), state)) }
    },
    async unminimize({ args }) {
      const { options } = readOptions(args)
      await changes.setState(windowOf([options.id ?? '', options.pid ?? '']), 'restore')
      return { ok: true }
    },
    async leavefullscreen({ args }) {
      const { options, rest } = readOptions(args)
      const [pid] = numbersOf([options.pid ?? rest[0]])
      return { ok: true, left: await changes.leaveFullScreen(pid!) }
    },
    closewindow: async ({ args, signal }) => ({
      ok: true,
      closed: await changes.close(windowOf(args), signal),
    }),
  }
}
