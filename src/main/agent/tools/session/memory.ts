import { setNewest } from '../../../../shared/util/set-newest.ts'
import { normFolder } from './targets/start-match.ts'

const SENT_MAX = 100
const DECLINED_MAX = 200

export type SessionMemory = ReturnType<typeof createSessionMemory>

/** What the tool remembers of its asks. Each key begins with the ask's id, so no answer holds in a later ask. */
export function createSessionMemory(home: string) {
  const saidYes = new Map<string, true>()
  const declinedInstalls = new Map<string, true>()
  const busyWaits = new Map<string, true>()
  const screensBefore = new Map<string, string>()
  const workFolders = new Map<string, string>()
  const key = (...parts: string[]) => parts.join('|')

  return {
    yesKey: (ask: string, kind: string, text: string, folder = '', session = '') =>
      key(ask, kind, folder && normFolder(folder, home), session, text.trim()),
    hasSaidYes: (yesKey: string) => saidYes.has(yesKey),
    noteYes: (yesKey: string) => setNewest(saidYes, yesKey, true, SENT_MAX),

    hasDeclinedInstall: (ask: string, agent: string) => declinedInstalls.has(key(ask, agent)),
    noteDeclinedInstall: (ask: string, agent: string) =>
      setNewest(declinedInstalls, key(ask, agent), true, DECLINED_MAX),

    /** The folder that was made for new work. */
    workFolder: (ask: string, work: string) => workFolders.get(key(ask, work)),
    noteWorkFolder: (ask: string, work: string, folder: string) =>
      setNewest(workFolders, key(ask, work), folder, SENT_MAX),

    /** Whether a wait for this session has run out in this ask. */
    hasWaited: (ask: string, session: string) => busyWaits.has(key(ask, session)),
    noteWaited: (ask: string, session: string) => setNewest(busyWaits, key(ask, session), true, SENT_MAX),

    /** What the session showed before the ask's last send, until its reply has been read. */
    screenBefore: (ask: string, session: string) => screensBefore.get(key(ask, session)),
    noteSend: (ask: string, session: string, screen: string) =>
      setNewest(screensBefore, key(ask, session), screen, SENT_MAX),
    noteReply: (ask: string, session: string) => void screensBefore.delete(key(ask, session)),
  }
}
