/*
 * Builds the list of terms that voice input should know and hands it to the jarn bridge, and keeps
 * the learned corrections beside it. A request first follows account changes and memory wipes,
 * then waits for any running build, and rebuilds only if the sync key has changed or the list is
 * too old. Concurrent requests share one build. Two counters steer this: one invalidates builds in
 * flight, the other marks the finished list as stale.
 */
import { KNOWN_SITE_URLS } from '../../../shared/asks/mentions/sites.ts'
import type { VocabPair } from '../../../shared/memory/item.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { withoutWaiting } from '../bridge/without-waiting.ts'
import { currentMemories, minableTexts, type VocabularySources } from './sources.ts'
import { buildVoiceVocabulary, type VoiceVocabularyInputs } from './terms/build.ts'
import { readLearnedVocabulary } from './terms/learned.ts'
import { createSaidTerms, type SaidTerms } from './terms/said-terms.ts'

/**
 * An age limit is needed because the sync key doesn't cover sources such as context apps, project
 * names or saved URLs.
 */
const FRESH_MS = 5 * 60_000
const SOURCE_TIMEOUT_MS = 1500

/** Keeps the signed-in user's vocabulary and learned corrections, and rebuilds them when they are stale. */
export class VocabularyStore {
  readonly #sources: VocabularySources
  readonly #contextApps: () => string[]
  readonly #saidTerms: SaidTerms
  #account: string | null = null
  /**
   * The empty key equals no real one, which contains commas, so the first request builds.
   */
  #built = { terms: [] as readonly string[], syncKey: '', at: 0 }
  #learned: VocabPair[] = []
  #building: Promise<readonly string[]> | undefined
  /** Raised to drop a build that is in flight. */
  #generation = 0
  /** Raised by changes that the memory list does not show. */
  #revision = 0
  #wipeGeneration: number

  constructor(sources: VocabularySources, contextApps: () => string[]) {
    this.#sources = sources
    this.#contextApps = contextApps
    this.#wipeGeneration = sources.memory.memoryWipeGeneration()
    this.#saidTerms = createSaidTerms(sources.storage)
  }

  voiceVocabularySnapshot = (): readonly string[] => this.#built.terms
  learnedCorrectionsSnapshot = (): readonly VocabPair[] => this.#learned

  /** The learned corrections are current as soon as this returns, before the promise settles. */
  async ensureVoiceVocabulary(): Promise<readonly string[]> {
    const account = this.#sources.account()
    // Signing out counts as a change too, while the first sign-in has nothing to forget.
    if (this.#account && account !== this.#account) this.forgetVoiceVocabulary()
    this.#account = account
    this.followMemoryWipe()
    this.#learned = account ? readLearnedVocabulary(currentMemories(this.#sources.memory)) : []
    // Read after the two steps above, which may raise it themselves. Only a forget during the wait
    // below then makes this call return an empty list.
    const generation = this.#generation
    // A build in flight may have read its sources before the latest change.
    await this.#building
    if (generation !== this.#generation) return []
    // Checked after the wait, so a build that has just finished can serve this call.
    const isFresh = this.#built.syncKey === this.#syncKey() && Date.now() - this.#built.at < FRESH_MS
    return isFresh ? this.#built.terms : this.#refreshVoiceVocabulary()
  }

  primeVoiceVocabulary = (): void => void this.ensureVoiceVocabulary().catch(() => {})

  noteLearnedVocabularyChanged(): void {
    // Must come before priming: the new revision changes the sync key, which forces a rebuild even
    // of a list that is seconds old.
    this.#revision += 1
    this.primeVoiceVocabulary()
  }

  noteSaidText(text: string, route: string | undefined): void {
    this.followMemoryWipe()
    const account = this.#learningAccount()
    // Only marks the list as stale. The next request rebuilds it, whereas a correction starts a
    // rebuild at once.
    if (account && this.#saidTerms.noteSaidText(text, route, account)) this.#revision += 1
  }

  noteVoiceCorrection({ heard, meant }: VocabPair): void {
    this.followMemoryWipe()
    const account = this.#learningAccount()
    if (account && this.#saidTerms.noteCorrectedTerm(heard, meant, account))
      this.noteLearnedVocabularyChanged()
  }

  forgetVoiceVocabulary(): void {
    this.#generation += 1
    // Lets the next request start its own build instead of joining the dropped one.
    this.#building = undefined
    this.#built = { terms: [], syncKey: '', at: 0 }
    this.#learned = []
    withoutWaiting(() => this.#sources.jarn.setVoiceVocabulary([]))
    this.#wipeGeneration = this.#sources.memory.memoryWipeGeneration()
  }

  /** The said terms are kept outside memory, but are erased with it. */
  followMemoryWipe(): void {
    const account = this.#sources.account()
    if (!account || this.#wipeGeneration === this.#sources.memory.memoryWipeGeneration()) return
    this.#saidTerms.forgetSaidTerms(account)
    this.forgetVoiceVocabulary()
  }

  #learningAccount(): string | null {
    // With memory switched off, nothing said is noted and the said terms are left out of the
    // build.
    return this.#sources.memory.memoryEnabled() ? this.#sources.account() : null
  }

  #syncKey(): string {
    const rows = currentMemories(this.#sources.memory)
    const newestAt = rows.reduce((newest, { createdAt = 0 }) => Math.max(newest, createdAt), 0)
    // For account "ada", revision 2 and three rows with the newest at 1700, this gives
    // "ada,2,3,1700". With memory off the first part is empty, so toggling memory also causes a
    // rebuild.
    return [this.#learningAccount(), this.#revision, rows.length, newestAt].join()
  }

  #refreshVoiceVocabulary(): Promise<readonly string[]> {
    if (this.#building !== undefined) return this.#building
    // A failed build yields the previous terms. They keep their old key and time, so a later
    // request tries again.
    const building = this.#build()
      .catch(() => this.#built.terms)
      .finally(() => {
        // After a forget, a newer build may already be in this field, and the end of the old one
        // must not clear it.
        if (this.#building === building) this.#building = undefined
      })
    this.#building = building
    return building
  }

  async #build(): Promise<readonly string[]> {
    const generation = this.#generation
    // Taken before the inputs are read. A change during the read then leaves an outdated key, and
    // the next request rebuilds.
    const syncKey = this.#syncKey()
    const terms = this.#account ? buildVoiceVocabulary(await this.#readInputs()) : []
    // A dropped build must neither replace the current list nor reach the bridge, as its terms may
    // belong to another account.
    if (generation !== this.#generation) return []
    this.#built = { terms, syncKey, at: Date.now() }
    console.log(`[jarn-voice] vocabulary built: ${terms.length} term(s)`)
    withoutWaiting(() => this.#sources.jarn.setVoiceVocabulary(terms))
    return terms
  }

  /** A source that fails or is slow counts as empty. */
  async #readInputs(): Promise<VoiceVocabularyInputs> {
    const { jarn, memory, savedUrls, locale, liveProjectNames, worldNames } = this.#sources
    const read = (source: () => Promise<string[]>) => settledWithin(source, SOURCE_TIMEOUT_MS, [])
    const rows = currentMemories(memory)
    const account = this.#learningAccount()
    // The sources are read side by side, so their time limits don't add up.
    const [saidTerms, savedDestinations, workspaceNames, world, installedApps] = await Promise.all([
      read(async () => (account ? this.#saidTerms.saidTermsRanked(account) : [])),
      read(async () => {
        // Fetches only when there is nothing to peek at.
        const { urls, projects } = savedUrls.peekUserSavedUrls() ?? (await savedUrls.fetchUserSavedUrls())
        return [
          ...urls.flatMap(({ label, project }) => [label, project ?? '']),
          ...projects.flatMap(({ name, urls }) => [name, ...urls.map(({ label }) => label)]),
        ]
      }),
      read(async () => (await jarn.workspacesList()).map(({ name }) => name)),
      read(worldNames),
      read(jarn.installedApps),
    ])
    return {
      locale,
      contextApps: this.#contextApps(),
      projectNames: liveProjectNames(),
      learnedTerms: this.#learned.map(({ meant }) => meant),
      memoryEntities: rows.flatMap(({ entities: { project, app, tool } = {} }) =>
        [project, app, tool].flatMap((name) => name ?? []),
      ),
      memoryTexts: minableTexts(rows),
      siteNames: Object.keys(KNOWN_SITE_URLS),
      worldNames: world,
      saidTerms,
      savedDestinations,
      workspaceNames,
      installedApps,
    }
  }
}
