import { readFileSync } from 'node:fs'
import { z } from 'zod'
import { parseJson } from '../../../../shared/util/json.ts'
import { validItems } from '../../../../shared/util/valid-items.ts'
import { DurableFile } from '../../../storage/durable-file.ts'

const entrySchema = z.object({
  app: z.string().min(1),
  family: z.enum(['safari', 'chromium', 'firefox']),
  windowId: z.number().int().positive(),
  pid: z.number().int().catch(0),
  crewId: z.string().catch(''),
  workerId: z.string().catch(''),
  openedAt: z.number().catch(0),
  /** The worker's tabs as the browser names them. Empty for Firefox. */
  tabs: z.array(z.number().int()).catch([]),
  /** The address that was last read in a window of Firefox. */
  url: z.string().optional().catch(undefined),
  inUserWindow: z.literal(true).optional().catch(undefined),
  /** With `inUserWindow`: the first tab that the worker had there. */
  firstTab: z.number().int().optional().catch(undefined),
  /** Opened for a hand-off beside the user, so that later ones may add their tabs. */
  beside: z.literal(true).optional().catch(undefined),
})

/** A window, or tabs in the user's window, that a worker has opened in a browser. */
export type UserBrowserWindowEntry = z.infer<typeof entrySchema>

type WindowName = Pick<UserBrowserWindowEntry, 'app' | 'windowId'>

const windowKey = ({ app, windowId }: WindowName) => `${app}\n${windowId}`
const keyOf = (entry: UserBrowserWindowEntry): string =>
  entry.inUserWindow ? `${windowKey(entry)}\n${entry.firstTab}` : windowKey(entry)

function readPersisted(path: string): UserBrowserWindowEntry[] {
  try {
    return validItems(entrySchema).parse(parseJson(readFileSync(path, 'utf8')))
  } catch {
    return []
  }
}

/** One entry of the registry. */
export type RegisteredWindow = ReturnType<WindowRegistry['add']>
export type WindowRegistry = ReturnType<typeof createWindowRegistry>

/** Records in a file what workers have open in the user's browsers, so that a later start can close what is left. */
export function createWindowRegistry(path: string) {
  const file = new DurableFile(path, { store: 'worker-windows' })
  const entries = new Map<string, UserBrowserWindowEntry>()
  /** What an earlier run has left, until it is forgotten. Read at the first save, which would overwrite it. */
  let carried: UserBrowserWindowEntry[] | undefined

  function persist(): void {
    carried ??= readPersisted(path).filter((entry) => !entries.has(keyOf(entry)))
    file.write(JSON.stringify([...carried, ...entries.values()]))
  }

  return {
    add(entry: UserBrowserWindowEntry) {
      const key = keyOf(entry)
      const isHeld = () => entries.get(key) === entry
      entries.set(key, entry)
      persist()
      return {
        entry: entry as Readonly<UserBrowserWindowEntry>,
        isHeld,
        update(change: Partial<Pick<UserBrowserWindowEntry, 'tabs' | 'url'>>): void {
          if (!isHeld()) return
          Object.assign(entry, change)
          persist()
        },
        remove(): void {
          if (!isHeld()) return
          entries.delete(key)
          persist()
        },
      }
    },

    /** The worker's own window with this id; never one of the user's that holds a worker's tab. */
    ownWindow: (window: WindowName) => entries.get(windowKey(window)),
    hasTab: (window: WindowName, tab: number): boolean =>
      [...entries.values()].some(
        (entry) => windowKey(entry) === windowKey(window) && entry.tabs.includes(tab),
      ),
    list: (): readonly UserBrowserWindowEntry[] => [...entries.values()],

    /** What this run has registered for a crew. Without one, everything, also what earlier runs have left. */
    leftBy(crewId?: string): UserBrowserWindowEntry[] {
      if (crewId !== undefined) return [...entries.values()].filter((entry) => entry.crewId === crewId)
      carried ??= readPersisted(path)
      return [...new Map([...carried, ...entries.values()].map((entry) => [keyOf(entry), entry])).values()]
    },

    forget(entry: UserBrowserWindowEntry): void {
      const key = keyOf(entry)
      if (entries.get(key) === entry) entries.delete(key)
      carried = carried?.filter((each) => keyOf(each) !== key)
      persist()
    },
  }
}
