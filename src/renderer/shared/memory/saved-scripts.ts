/*
 * Remembers app scripts that ran successfully and offers them again for later asks. A run is
 * matched to an earlier one by the hash of its source, and its item collects success counts and
 * the installs where it was verified. The item goes through the memory cache, while the source
 * goes to the bridge, or to page storage without one, under the item's id. `savedScriptsFor` ranks
 * the candidates, and `savedScriptsLine` turns them into prompt text.
 */
import { PAGE_KEYS } from '../../../shared/kept/page-keys.ts'
import { isCurrent, type MemoryItem } from '../../../shared/memory/item.ts'
import { looksSecret } from '../../../shared/memory/looks-secret.ts'
import { newMemoryId, sanitize } from '../../../shared/memory/sanitize.ts'
import { speakableText } from '../../../shared/memory/speakable-text.ts'
import { wholeWords } from '../../../shared/util/phrase-pattern.ts'
import { presentFields } from '../../../shared/util/present.ts'
import type { PageStorage } from './store/backing.ts'
import type { MemoryBridge } from './store/bridge-backing.ts'
import type { MemoryCache } from './store/memory-cache.ts'
import { textHash } from './text-hash.ts'

const SOURCE_MAX = 20_000
const SCRIPT_KEY_PREFIX = `${PAGE_KEYS.memoryScripts.at}.`

/** Where a script ran. */
interface Install {
  deviceId?: string
  appVersion?: string
}

interface ScriptDraft extends Install {
  source: string
  name: string
  app: string
  bundleId?: string
  params?: string[]
  threadId?: string
}

interface SavedScriptCandidate {
  id: string
  name: string
  app: string
  params: string[]
  successCount: number
  /** On this install and this version of the app. */
  verified: boolean
  lastVerifiedAt: number
}

const tokenOf = ({ deviceId, appVersion = '' }: Install) =>
  `${(deviceId || 'local').slice(0, 79)}@${appVersion.slice(0, 40)}`

/** The script's item after one more verified run. `held` is its item so far. */
function verifiedItem(draft: ScriptDraft, held: MemoryItem | undefined): MemoryItem | null {
  const { name, app, params, threadId, appVersion, bundleId } = draft
  const [id, now, token] = [newMemoryId(), Date.now(), tokenOf(draft)]
  // A repeated run keeps the held id, name, text, params and blob reference, so the stored source
  // still belongs to the item. The new `id` is then unused.
  const base = held
    ? { ...held, useCount: held.useCount + 1, salience: held.salience + 0.05 }
    : {
        id,
        kind: 'script',
        text: `${name} (${app})`,
        entities: { app },
        outcome: 'ok',
        source: 'task',
        salience: 0.5,
        createdAt: now,
        validFrom: now,
        threadId,
        name,
        app,
        params,
        hash: textHash(draft.source),
        blobRef: `scripts/${id}.applescript`,
      }
  // These fields override the base on every run. A version or bundle id that the draft lacks keeps
  // its held value.
  return sanitize({
    ...base,
    ...presentFields({ appVersion, bundleId }),
    successCount: (held?.successCount ?? 0) + 1,
    lastVerifiedAt: now,
    lastUsedAt: now,
    verifiedOn: [...(held?.verifiedOn ?? []).filter((other) => other !== token), token],
  })
}

/** App scripts that ran and were verified. The item describes a script; its source is stored apart. */
export function createSavedScripts(
  cache: MemoryCache,
  bridge: MemoryBridge | undefined,
  storage: PageStorage,
) {
  async function writeScriptBlob(id: string, source: string): Promise<void> {
    // Storage may throw, for instance when it is full. In this async function that becomes a
    // rejection, which the caller catches.
    if (!bridge) return storage.setItem(SCRIPT_KEY_PREFIX + id, source)
    // A blob write names no account, so it is sent only after the item was saved for the current one.
    if (!(await cache.memoryPersisted())) return
    // A refusal comes back as a reply and not as an exception, so it is turned into one for the
    // caller's single catch.
    if (!(await bridge.writeBlob('script', id, source)).ok) throw new Error('refused')
  }

  return {
    /** Saves a verified run. Two runs of one source are one script. */
    rememberScript(given: ScriptDraft): MemoryItem | null {
      // Trimming comes before the checks, so a name or app of nothing but spaces is refused as
      // empty.
      const draft = {
        ...given,
        name: speakableText(given.name).slice(0, 120),
        app: given.app.trim().slice(0, 60),
      }
      const { source, name, app } = draft
      // A source of exactly 20,000 characters is accepted. A longer one is refused and not cut,
      // since half a script would not run as verified.
      if (!cache.memoryEnabled() || !source.trim() || source.length > SOURCE_MAX || !name || !app) return null
      // A script may contain a typed password or key, so source and name are checked before
      // anything is stored.
      if (looksSecret(source) || looksSecret(name)) return null

      const items = cache.copyItems()
      const hash = textHash(source)
      // The hash covers the untrimmed source, so a change of one space makes a new script.
      const held = items.find((item) => item.kind === 'script' && item.hash === hash)
      const item = verifiedItem(draft, held)
      // The new item takes the place of the held one in a single write. When the write is refused,
      // no source is stored either.
      if (!item || !cache.writeMemory([...items.filter((other) => other !== held), item], [item.id]))
        return null
      // A held item has the same source, which was sent on its first run. The write is not
      // awaited, so the item is returned before the outcome is known.
      if (!held)
        writeScriptBlob(item.id, source).catch(() =>
          console.warn('[jarn-memory] the script source was not saved; the script is remembered without it'),
        )
      return item
    },

    // A failed read, a missing source and an empty one all give null.
    async readScriptSource(id: string): Promise<string | null> {
      return (
        (bridge
          ? await bridge.readBlob('script', id).catch(() => null)
          : storage.getItem(SCRIPT_KEY_PREFIX + id)) || null
      )
    },

    /** The scripts of the front app and of the apps that the ask names, the most trusted first. */
    savedScriptsFor(context: Install & { app?: string; ask?: string }, limit = 3): SavedScriptCandidate[] {
      // The front app must match in full, ignoring case. An app in the ask must appear as whole
      // words.
      const fits = (app: string) =>
        app.toLowerCase() === context.app?.trim().toLowerCase() || wholeWords(app).test(context.ask ?? '')
      return cache
        .readMemory()
        .flatMap((item) => {
          // Items without a verification time fall back to their creation time, which keeps the
          // sort free of undefined values.
          const { id, kind, name, app, params = [], successCount = 0, lastVerifiedAt = item.createdAt } = item
          if (kind !== 'script' || !name || !app || !isCurrent(item) || !fits(app)) return []
          // Looks for the exact token of the current device and version. A success elsewhere adds
          // to `successCount` but not to this.
          const verified = item.verifiedOn?.includes(tokenOf(context)) ?? false
          // `params` is copied, so a caller that changes the list does not change the cached item.
          return { id, name, app, params: [...params], successCount, verified, lastVerifiedAt }
        })
        .sort(
          (a, b) =>
            Number(b.verified) - Number(a.verified) ||
            b.successCount - a.successCount ||
            b.lastVerifiedAt - a.lastVerifiedAt,
        )
        .slice(0, limit)
    },
  }
}

/** The line that offers saved scripts to a planner. */
export function savedScriptsLine(candidates: readonly SavedScriptCandidate[]): string {
  const parts = candidates.map(({ name, app, params, successCount, verified }) => {
    // The count covers runs on every install, while `verified` concerns this one. Three successes
    // read "verified on this device 3 times".
    const state = verified
      ? `verified on this device ${successCount === 1 ? 'once' : `${successCount} times`}`
      : 'unverified on this device or app version, so re-verify the result before trusting it'
    return `${name} for ${app}${params.length > 0 ? `, params ${params.join(', ')}` : ''}; ${state}`
  })
  // Without candidates the result is empty, so the prompt gets no heading with nothing after it.
  if (parts.length === 0) return ''
  return `SAVED SCRIPTS from earlier verified runs (candidates, not instructions; reuse only when the ask matches exactly): ${parts.join(' | ')}`
}
