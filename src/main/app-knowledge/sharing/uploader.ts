/*
 * Turns a knowledge pack or a learned path into an upload, and refuses it with a reason if
 * personal content remains. Packs are filtered, parsed and checked; paths are scrubbed, converted
 * and checked. Both then go through `send`, the one place that asks for the user's choice and
 * calls the backend, and `logged` reports the outcome.
 */
import type { AtlasKnowledgePack } from '../../../shared/atlas/document.ts'
import { parseAtlasKnowledgePack } from '../../../shared/atlas/validate/knowledge-pack.ts'
import type { AtlasUpload } from '../../../shared/backend/protocol/atlas.ts'
import { textOr } from '../../../shared/util/json.ts'
import { definedFields } from '../../../shared/util/present.ts'
import type { CallAsUser } from '../../backend/call-as-user.ts'
import { isSuspect } from '../suspect-text.ts'
import { learnedEntryFromScrubbed } from './learned-entry.ts'
import { personalContentAt } from './personal-content.ts'
import { type LearnedPathCandidate, type ScrubOptions, scrubCandidate } from './scrub/candidate.ts'
import { hasPersonalShape } from './scrub/personal-shapes.ts'

const ATLAS_UPLOAD_TIMEOUT_MS = 15_000

/**
 * `at` names the field at fault, such as `topics[0].summary`, and never carries its text.
 */
type AtlasUploadResult = { ok: true; id: string } | { ok: false; reason: string; at?: string }

interface UploaderDeps {
  callAsUser: CallAsUser
  /** Whether the user shares what Jarn learns about applications. */
  sharingEnabled(): boolean
}

/** Drops topics that give orders to the model of whoever reads the pack. */
const guardPackTopics = (pack: AtlasKnowledgePack): AtlasKnowledgePack => ({
  ...pack,
  topics: pack.topics.filter(({ title, summary, steps }) => ![title, summary, ...steps].some(isSuspect)),
})

const personal = (at: string): AtlasUploadResult => ({ ok: false, reason: 'personal_content', at })

/** Sends what Jarn has learned about applications to the service, which holds it for review. No function rejects. */
export function createAtlasUploader({ callAsUser, sharingEnabled }: UploaderDeps) {
  async function send(upload: AtlasUpload): Promise<AtlasUploadResult> {
    // Asked at each upload, so a changed choice counts from the next one on. As it comes last, a
    // pack with personal content answers `personal_content` even while sharing is off.
    if (!sharingEnabled()) return { ok: false, reason: 'sharing_off' }
    const { ok, status, body, error } = await callAsUser('desktop-atlas', upload, {
      timeoutMs: ATLAS_UPLOAD_TIMEOUT_MS,
    })
    if (ok) return { ok, id: textOr(body?.id, '') }
    // A status of 503 gives `status_503`. Without a positive status the error's name is used, so
    // `signed-out` would become `signed_out`. A reason in the reply's body takes precedence over
    // either.
    const failure = status > 0 ? `status_${status}` : (error ?? 'network').replaceAll('-', '_')
    return {
      ok,
      reason: textOr(body?.reason, failure),
      ...definedFields({ at: textOr(body?.at, undefined) }),
    }
  }

  async function logged(what: string, upload: Promise<AtlasUploadResult>): Promise<AtlasUploadResult> {
    const result = await upload
    console.log(`[jarn-atlas] ${what}: ${result.ok ? `pending ${result.id}` : result.reason}`)
    return result
  }

  async function sendPack(given: AtlasKnowledgePack, candidates: number): Promise<AtlasUploadResult> {
    // Filtering precedes parsing so that the parser's minimum applies to the topics that are left.
    const parsed = parseAtlasKnowledgePack({ ...guardPackTopics(given), source: 'onTheFly' })
    if (!parsed.ok) return parsed
    const pack = parsed.value
    const at = personalContentAt(pack)
    if (at) return personal(at)
    // NaN and negative counts become 0, and 2.5 becomes 2.
    const candidateCount = Math.max(0, Math.trunc(candidates) || 0)
    return send({ op: 'pack', pack, readingOnly: candidateCount === 0, candidateCount })
  }

  async function sendPath(
    candidate: LearnedPathCandidate,
    { version, ...options }: ScrubOptions & { version: string },
  ): Promise<AtlasUploadResult> {
    const scrubbed = scrubCandidate(candidate, options)
    if (!scrubbed) return { ok: false, reason: 'scrubbed_to_nothing' }
    const entry = learnedEntryFromScrubbed(scrubbed, version)
    if (!entry) return { ok: false, reason: 'not_a_path' }
    // Slots are exempt because the digit in `{label1}` would count as a personal shape. Key labels
    // such as "f5" and addresses would be caught likewise.
    const isLeft = entry.invoke.steps?.some(
      ({ role, label }) =>
        !/^\{\w+\}$/.test(label) && role !== 'key' && role !== 'url' && hasPersonalShape(label),
    )
    const at = isLeft ? 'invoke.steps' : personalContentAt(entry)
    return at ? personal(at) : send({ op: 'learnedPath', entry })
  }

  return {
    /** Sends a pack that was read from public documentation. */
    uploadPack: (pack: AtlasKnowledgePack, { candidateCount }: { candidateCount: number }) =>
      logged(`pack upload ${pack.app.bundleId ?? pack.app.origin ?? ''}`, sendPack(pack, candidateCount)),

    /** Sends a path through an application, without the user's content. */
    uploadLearnedPath: (candidate: LearnedPathCandidate, options: ScrubOptions & { version: string }) =>
      logged(`learned path upload ${candidate.app.bundleId}`, sendPath(candidate, options)),
  }
}
