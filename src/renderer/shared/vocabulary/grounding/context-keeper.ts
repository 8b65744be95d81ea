import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { currentMemories, minableTexts, type VocabularySources } from '../sources.ts'
import type { TranscriptContext } from './context.ts'
import { minePeople } from './people.ts'

/** A transcript waits this long for the refresh, which goes on afterwards. */
const REFRESH_WAIT_MS = 250
const LISTS_FRESH_MS = 60_000
const PRIOR_ASK_MAX_CHARS = 400

/** Keeps the page's transcript context. A failed read leaves the old value. */
export function createContextKeeper({ jarn, memory, recent, liveProjectNames }: VocabularySources) {
  const empty = (): TranscriptContext => ({ installedApps: [], openApps: [], knownNames: [] })
  // `clear` replaces the object, so a read that is in flight fills only the one that was dropped.
  let context = empty()
  let listsReadAt = Number.NEGATIVE_INFINITY

  async function readFront(into: TranscriptContext) {
    const { name, bundle } = await jarn.frontmostAppInfo()
    if (name) into.front = { name, bundleId: bundle }
  }

  function readLists(into: TranscriptContext): Promise<void>[] {
    if (Date.now() - listsReadAt < LISTS_FRESH_MS) return []
    listsReadAt = Date.now()
    async function fill(
      field: 'installedApps' | 'openApps' | 'destinations',
      max: number,
      read: () => Promise<string[]>,
    ) {
      const names = (await read()).filter(Boolean).slice(0, max)
      if (names.length > 0) into[field] = names
    }
    return [
      fill('installedApps', 400, jarn.installedApps),
      // People say the name that they see.
      fill('openApps', 40, async () =>
        (await jarn.runningAppsDetailed()).map(({ name, shownName }) => shownName ?? name),
      ),
      fill('destinations', 100, async () => (await jarn.workspacesList()).map(({ name }) => name)),
    ]
  }

  async function readPageState(into: TranscriptContext) {
    const asks = recent.recentTurns({ maxTurns: 12 }).filter(({ role }) => role === 'user')
    into.recentAsks = asks.slice(-3).map(({ text }) => text)
    into.priorAsk = into.recentAsks.at(-1)?.slice(0, PRIOR_ASK_MAX_CHARS)
    into.people = minePeople(minableTexts(currentMemories(memory)))
    into.repos = liveProjectNames()
  }

  return {
    transcriptContext: (): TranscriptContext => context,

    async refreshTranscriptContext(): Promise<void> {
      const reads = [readFront(context), ...readLists(context), readPageState(context)]
      await settledWithin(Promise.allSettled(reads), REFRESH_WAIT_MS, null)
    },

    clear(): void {
      context = empty()
      listsReadAt = Number.NEGATIVE_INFINITY
    },
  }
}
