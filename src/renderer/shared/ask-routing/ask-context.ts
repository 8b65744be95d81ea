/*
 * Collects what is known around an ask: the active work session, the earlier conversation,
 * personal memory and attachments. The session field is built first, and the fuller set of fields
 * then lays the conversation and the memory over it. Empty parts are left out of the result, so a
 * caller can spread it into a request body. Errors while reading the session or the attachments
 * are swallowed, since an ask can go out without them.
 */
import type { AttachedContext } from '../../../shared/ipc/pointing.ts'
import { validItems } from '../../../shared/util/valid-items.ts'
import { z } from '../backend/schema.ts'

const SUBJECT_MAX = 200
const URLS_MAX = 15

interface WorkSession {
  subject: string
  urls: { url: string }[]
}

/** The user's work of which an ask is a part. */
interface AnswerSession {
  subject: string
  history: string
  /** Short addresses. */
  urls: string[]
  memory?: string
}

interface AskContextFields {
  memory?: string
  session?: AnswerSession
}

/** Files and marks that the user attached to the ask. */
export interface AskContextDeps {
  /** Nothing when there is none or sessions are switched off. */
  activeSession(): WorkSession | null | undefined
  sessionHistoryDigest(session: WorkSession, about: { ask: string }): string
  stripUrl(address: string): string
  memoryForAsk(about: { ask: string; tag: string }): string
  /** The conversation before this ask; empty while it may not be used. */
  priorConversation(about: { ask: string }): string
  attachedContext(options?: { background?: boolean }): Promise<unknown>
}

/**
 * A bad field falls back on its own, so a wrong text does not cost the images. A reply that is no
 * object at all still throws, and fetchAttached catches that.
 */
const AttachedReply = z.object({
  text: z.string().catch(''),
  images: validItems(z.string()),
  pointing: z.string().min(1).optional().catch(undefined),
})

const NO_SESSION: AnswerSession = { subject: '', history: '', urls: [] }

/** Gathers the context that is sent with an ask. */
export function createAskContext(deps: AskContextDeps) {
  function activeSessionField(
    ask: string,
    { memoryOwnedByCaller = false } = {},
  ): Pick<AskContextFields, 'session'> {
    try {
      const active = deps.activeSession()
      if (!active) return {}
      const subject = active.subject.slice(0, SUBJECT_MAX)
      const history = deps.sessionHistoryDigest(active, { ask })
      // Addresses that strip to nothing are removed before the cut to 15, so they take no place
      // from usable ones.
      const urls = active.urls.map(({ url }) => deps.stripUrl(url)).filter(Boolean)
      // An empty ask has nothing to look memories up by, so the shortened subject is used instead.
      const memory = memoryOwnedByCaller ? '' : deps.memoryForAsk({ ask: ask || subject, tag: 'answer' })
      // Addresses alone do not make a session worth sending.
      if (!subject && !history && !memory) return {}
      // Spreading an empty string adds nothing, so the memory key is absent rather than empty.
      return { session: { subject, history, urls: urls.slice(0, URLS_MAX), ...(memory && { memory }) } }
    } catch {
      return {}
    }
  }

  return {
    activeSessionField,

    async legacyMemoryFields(
      ask: string,
      personal: { memory: string } | undefined,
    ): Promise<AskContextFields> {
      // The session's own memory lookup is skipped, because the personal memory is put in its
      // place below.
      const { session } = activeSessionField(ask, { memoryOwnedByCaller: true })
      // The earlier conversation wins over the session's digest, which serves only when the
      // conversation is empty.
      const history = deps.priorConversation({ ask }) || session?.history
      const withHistory = history ? { ...(session ?? NO_SESSION), history } : session
      const memory = personal?.memory
      // The memory is sent both at the top level and inside the session. With no active session, a
      // blank one is made to hold it, along with any history.
      if (memory) return { memory, session: { ...(withHistory ?? NO_SESSION), memory } }
      return withHistory ? { session: withHistory } : {}
    },

    async fetchAttached(options?: { background?: boolean }): Promise<AttachedContext> {
      try {
        // The await has to stay inside the try, or a rejected read would pass by the catch.
        return AttachedReply.parse(await deps.attachedContext(options))
      } catch {
        return { text: '', images: [] }
      }
    },
  }
}

export type AskContext = ReturnType<typeof createAskContext>
