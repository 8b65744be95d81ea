/*
 * Answers questions about the user's surroundings from a store of facts that belongs to the
 * signed-in account. Opening the store starts the scheduler's reads, and closing it clears the
 * live state and resets the scheduler, so nothing passes from one account to the next. Answers
 * from stored facts go through `visible`, which checks blocked folders at the moment of asking, so
 * a new block works without another read. Searching tries the words first and falls back to sound
 * or to a scan of all facts.
 */
import { isFilePath, isWorldId } from '../../shared/loop/plan/ids.ts'
import { hasNameOrNumber, retellingOf } from '../../shared/memory/retold.ts'
import { mergeById, normPhrase, spokenForms } from '../../shared/ranking/facts.ts'
import type { JsonObject } from '../../shared/util/json.ts'
import { presentFields } from '../../shared/util/present.ts'
import type { IdleTime } from '../lifecycle/poll.ts'
import { type AccountStoreDeps, createAccountStore } from './account-store.ts'
import { LEARNED_SOURCE, withAlias } from './facts/aliases.ts'
import { type Machine, userCard } from './facts/card.ts'
import type { WorldFact } from './facts/fact.ts'
import { worldNames } from './facts/names.ts'
import { isWebAddress, openTargetOf, type WorldTarget } from './facts/open-target.ts'
import { projectFolders } from './facts/project-folders.ts'
import { type NearScore, searchFacts, tellingWords } from './facts/search.ts'
import { idsSoundingLike } from './facts/sound-index.ts'
import type { WorldReader } from './readers/reader.ts'
import { SLACK_SOURCE } from './readers/slack/reader.ts'
import { createScheduler } from './scheduler.ts'
import type { DeletedPaths, RecallOptions, TrajectoryInput } from './store/trajectories.ts'

const SEARCH_LIMIT = 12
const INDEX_HITS_MIN = 32
const LIVE_KEYS_MAX = 32

export interface WorldDeps extends AccountStoreDeps, Machine {
  readers: readonly WorldReader[]
  power: IdleTime
  isBlocked(path: string): boolean
  isDir(path: string): Promise<boolean>
  nearScore: NearScore
  now?(): number
}

/** What Jarn knows about the signed-in user's surroundings. Without an open store every answer is empty. */
export function createWorld(deps: WorldDeps) {
  const { readers, power, nearScore, now = Date.now } = deps
  /** State that changes from moment to moment, which is never stored. */
  const live = new Map<string, WorldFact[]>()
  // The store is looked up on each call, because `accountStore` is created only after the
  // scheduler and in turn calls back into it.
  const scheduler = createScheduler({ readers, power, now, store: () => accountStore.store() })
  const accountStore = createAccountStore(deps, now, {
    onOpened: (): void => void scheduler.tick(),
    onClosed(): void {
      live.clear()
      scheduler.reset()
    },
  })
  const { withStore, sync, release } = accountStore

  function isBlocked({ id, attrs }: WorldFact): boolean {
    // A project without a path attribute can have it in its id: `project:/work/shop` gives
    // `/work/shop`, while `project:linear:launch` has no file path and is not blocked.
    const path = attrs.path ?? /^project:(.+)/.exec(id)?.find(isFilePath)
    try {
      return !!path && deps.isBlocked(path)
    } catch {
      // A check that fails counts as blocked, so the fact stays hidden.
      return true
    }
  }

  /** An alias shows only while a reader still reports the thing. */
  function visible(stored: readonly WorldFact[] | null): WorldFact[] {
    // Blocked facts go first. An alias row need not have the path itself, but it disappears too,
    // since its id is then no longer reported.
    const allowed = (stored ?? []).filter((fact) => !isBlocked(fact))
    const reported = new Set(allowed.filter(({ source }) => source !== LEARNED_SOURCE).map(({ id }) => id))
    return allowed.filter(({ id }) => reported.has(id))
  }

  const facts = () => visible(withStore((store) => store.current(now())))
  const rowsOf = (id: string) => visible(withStore((store) => store.withId(id.trim(), now())))
  // A thing can have a row from each source that knows it, and these are merged into one fact.
  const factById = (id: string): WorldFact | undefined => mergeById(rowsOf(id))[0]

  const defaults = () =>
    presentFields({
      browser: factById('default:browser')?.attrs.app,
      editor: factById('default:editor')?.attrs.app,
    })

  /** The rows of at most `max` visible things, those whose names sound most like the query. */
  function soundingLike(query: string, max: number): WorldFact[] {
    const found = new Map<string, WorldFact[]>()
    for (const id of idsSoundingLike(withStore((store) => store.soundIndexes()) ?? [], query, nearScore)) {
      const rows = rowsOf(id)
      // Hidden or expired things have no rows and do not use up `max`.
      if (rows.length > 0 && found.set(id, rows).size === max) break
    }
    return [...found.values()].flat()
  }

  /** Whether a thing is called by this one word. */
  function isName(word: string): boolean {
    // The index also matches words in other attributes, so each hit's spoken names are compared
    // with the word. It must be in lower case, as only the name is lowered here.
    const hits = withStore((store) => store.searchFts(word, now(), INDEX_HITS_MIN)) ?? []
    return hits.some(({ id }) =>
      rowsOf(id).some((fact) => spokenForms(fact).some(({ name }) => name.toLowerCase() === word)),
    )
  }

  async function stillThere({ id, kind, attrs, source }: WorldFact): Promise<boolean> {
    if (kind === 'repo' || kind === 'project') return attrs.path ? deps.isDir(attrs.path) : !!attrs.url
    if (kind === 'link') return isWebAddress(attrs.url ?? id.slice('link:'.length))
    // A merged fact joins its sources with "+". For a workspace from Slack the source is read
    // again, and the thing must still be found afterwards. Kinds without a check count as there.
    if (kind !== 'workspace' || !source.split('+').includes(SLACK_SOURCE)) return true
    await scheduler.tick(SLACK_SOURCE)
    return !!factById(id)
  }

  return {
    sync,
    facts,
    defaults,
    openAccount: accountStore.account,
    memoryWiped: accountStore.applyWipe,
    /** Forgets the working paths that tell these facts. */
    factsForgotten(forgotten: readonly string[]): void {
      const retelling = retellingOf(forgotten)
      // Many paths have the last word of "I take the bus to work".
      const naming = retellingOf(forgotten.filter(hasNameOrNumber))
      // A fact without a name or number erases just the paths that retell all of it. For one with
      // a name, a partial match is enough: "My canoe is called Zanzibar" erases "write zanzibar on
      // the note".
      withStore((store) =>
        store.forgetTrajectories((text) => retelling(text) === 'all' || naming(text) !== null),
      )
    },
    /** Forgets the working paths of deleted asks, or all. */
    forgetPaths: (deleted?: DeletedPaths): void => void withStore((store) => store.forgetPaths(deleted)),
    status: scheduler.status,
    names: () => worldNames(facts(), now()),
    projects: () => projectFolders(facts(), now()),
    card: () => (accountStore.store() ? userCard(facts(), deps, now()) : undefined),

    start(): Promise<void> {
      scheduler.start()
      return sync()
    },

    stop(): void {
      scheduler.stop()
      release()
    },

    accountChanged(): Promise<void> {
      // Lets go of the old store before asking who is signed in, so that no answer in between
      // comes from the previous account.
      release()
      return sync()
    },

    search(asked: string, limit = SEARCH_LIMIT): string[] {
      const options = { now: now(), limit, nearScore }
      const query = tellingWords(asked, isName)
      // With no telling word left there is nothing to look up, so all visible facts are passed on.
      if (!query) return searchFacts(facts(), query, options)
      // More than `limit`, since hits can be hidden or belong to the same thing: 48 for the
      // default of 12, and 32 for a limit of 5.
      const hitsMax = Math.max(INDEX_HITS_MIN, 4 * limit)
      const hits = withStore((store) => store.searchFts(query, now(), hitsMax))
      // The index gives only ids. All rows of each are fetched, so that aliases and facts from
      // other sources count and hidden things drop out.
      const lines = searchFacts([...new Set(hits?.map(({ id }) => id))].flatMap(rowsOf), query, options)
      if (lines.length > 0) return lines
      // The index's best hits can all be hidden or expired while other facts have the words.
      const onlyBySound = withStore((store) => store.lacksAllWords(query))
      // The match by sound is kept to queries whose words are not stored, such as "versel".
      // Otherwise all visible facts are searched.
      return searchFacts(onlyBySound ? soundingLike(query, hitsMax) : facts(), query, options)
    },

    /** Finds the first of these world ids whose thing is unknown or no longer there. */
    async probe(ids: readonly string[]): Promise<{ id: string; reason: 'unknown' | 'stale' } | null> {
      for (const id of ids.map((each) => each.trim()).filter(isWorldId)) {
        const fact = factById(id)
        if (!fact) return { id, reason: 'unknown' }
        // A check that throws counts as stale. The ids are checked in order, and the first failure
        // ends the search.
        if (!(await stillThere(fact).catch(() => false))) return { id, reason: 'stale' }
      }
      return null
    },

    openTarget(id: string): WorldTarget | null {
      const fact = factById(id)
      return fact ? openTargetOf(fact, defaults().editor) : null
    },

    /** Returns whether the phrase is now stored as a name of the thing. */
    learn(phrase: string, id: string): boolean {
      const [fact, alias] = [factById(id), normPhrase(phrase)]
      if (!fact || !alias) return false
      return !!withStore((store) => {
        // The whole source is replaced, so the existing aliases are written back with the new one.
        // They come from the store and not from `facts()`, which would lose those of things that
        // are hidden just now.
        const learned = store.current(now()).filter(({ source }) => source === LEARNED_SOURCE)
        store.replaceSource(LEARNED_SOURCE, withAlias(learned, alias, fact, now()), now())
        return true
      })
    },

    /** Replaces the world ids of a service's things by the service's own ids. */
    serviceArgs(service: string, input: JsonObject): JsonObject {
      function ownId(value: unknown): unknown {
        const attrs =
          typeof value === 'string' && isWorldId(value.trim()) ? factById(value)?.attrs : undefined
        // The value stays as it is if the thing belongs to another service or has no `ref`.
        // Strings and the items of arrays are looked up, but not what lies inside nested objects.
        return (attrs?.service === service && attrs.ref) || value
      }
      return Object.fromEntries(
        Object.entries(input).map(([key, value]) => [
          key,
          Array.isArray(value) ? value.map(ownId) : ownId(value),
        ]),
      )
    },

    setLive(key: string, group: readonly WorldFact[]): void {
      if (group.length === 0) live.delete(key)
      else live.set(key, [...group])
      // Drops the key that was added first. Setting an existing key again keeps its old place, so
      // a refresh does not make it newer.
      if (live.size > LIVE_KEYS_MAX) live.delete(live.keys().next().value!)
    },
    liveFacts: () => [...live.values()].flat().filter((fact) => !isBlocked(fact)),

    // An `at` in the input takes precedence over the present time.
    recordTrajectory: (input: TrajectoryInput) =>
      withStore((store) => store.recordTrajectory({ at: now(), ...input })),
    recallTrajectories: (query: string, options?: RecallOptions) =>
      withStore((store) => store.recallTrajectories(query, options)) ?? [],
  }
}
