/*
 * Reads and writes the signed-in user's skills in a table of the service over its REST interface.
 * Each call asks for the current session first, so nothing about the user is kept between calls.
 * The writes share one path that turns a missing session, a refusal or an exception into a result
 * with `ok: false`. Reading is different: it throws on failure, so that an empty list is never
 * mistaken for a failed one. Texts are trimmed and cut before they are checked and sent.
 */
import type { SkillRow } from '../../shared/backend/protocol/tables.ts'
import type { ListedSkill, NewSkillText, SkillResult } from '../../shared/ipc/skills.ts'
import { textOr } from '../../shared/util/json.ts'
import { authHeaders } from '../account/auth-headers.ts'
import { readJson, type StoredSession } from '../account/session.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { cleanField, type SkillField } from './skill-fields.ts'

export interface SkillsDeps {
  config: Pick<DesktopConfig, 'supabaseUrl' | 'supabaseAnonKey'>
  /**
   * Called again for every request, so a sign-out or a new token takes effect with the next one.
   */
  getCurrentSession(): Promise<Pick<StoredSession, 'access_token' | 'user'> | null>
}

/**
 * `fetchUserSkills` returns the rows unchecked, so this list has to be kept in step with the
 * fields of `ListedSkill`.
 */
const COLUMNS = 'id,name,description,category,tags,content,status,updated_at'
/** The start of a background task waits for the skills. */
const FETCH_TIMEOUT_MS = 10_000

/** Logs the service's error code. Its message can quote the skill. */
export async function refusalOf(what: string, response: Response) {
  // Reads the body, which can be done only once, so a caller must not have read it before. A
  // missing code is logged as an empty text.
  const code = textOr((await readJson(response))?.code, '')
  console.warn(`[jarn-desktop] ${what} failed`, response.status, code)
  // The caller gets the status alone: a 503 becomes `http-503`.
  return { ok: false, error: `http-${response.status}` } as const
}

/** The user's own instructions for kinds of work. They are kept at the service only. */
export function createSkillsStore({ config, getCurrentSession }: SkillsDeps) {
  // Drops one slash at the end of the configured address, which would otherwise double the one
  // before `rest`.
  const table = `${config.supabaseUrl.replace(/\/$/, '')}/rest/v1/jarn_user_skills`

  /** Runs a write as the signed-in user. Never rejects. */
  async function write<Fields extends object>(
    what: string,
    request: (userId: string) => { method: string; query?: string; body?: object; headers?: object },
    read: (response: Response) => Promise<Fields>,
  ): Promise<SkillResult<Fields>> {
    // Covers the session lookup, the request and the reading of a good answer, so a failure in
    // these ends as `exception`.
    try {
      const session = await getCurrentSession()
      // Returns before `request` is called, so nothing is sent without a token.
      if (!session?.access_token) return { ok: false, error: 'signed-out' }
      // The request is built only now because a new row needs the id of its owner.
      const { method, query = '', body, headers } = request(session.user.id)
      const response = await fetch(table + query, {
        method,
        headers: {
          ...authHeaders(config.supabaseAnonKey, session.access_token),
          ...(body && { 'content-type': 'application/json' }),
          ...headers,
        },
        body: body && JSON.stringify(body),
      })
      // `read` runs for a good answer only, and its fields stand beside `ok: true` in the result.
      // The `await` keeps its errors inside this `try`.
      return response.ok ? { ok: true, ...(await read(response)) } : refusalOf(what, response)
    } catch (error) {
      console.warn(`[jarn-desktop] ${what} failed`, error)
      return { ok: false, error: 'exception' }
    }
  }

  // Changes or deletes the row with this id. The callers turn down a blank id first. The answer is
  // not read, so `ok: true` says that the service accepted the request.
  function change(what: string, id: string, method: 'PATCH' | 'DELETE', body?: object) {
    // The encoding keeps a character such as `&` inside the value, where it would otherwise start
    // another filter.
    const query = `?id=eq.${encodeURIComponent(id)}`
    return write(
      what,
      () => ({ method, query, body }),
      async () => ({}),
    )
  }

  return {
    /** Empty while nobody is signed in. Rejects when the skills can't be read, so that callers keep what they have. */
    async fetchUserSkills(): Promise<ListedSkill[]> {
      const session = await getCurrentSession()
      // Being signed out is a normal state with no skills, not a failure.
      if (!session?.access_token) return []
      // Takes active and paused skills alike, so callers have to look at `status`; the last
      // changed come first.
      const query = `?status=in.(active,paused)&order=updated_at.desc&select=${COLUMNS}`
      const headers = authHeaders(config.supabaseAnonKey, session.access_token)
      const response = await fetch(table + query, { headers, signal: AbortSignal.timeout(FETCH_TIMEOUT_MS) })
      // A refusal gives `false` here, which is no array. It therefore ends in the same error as an
      // answer of the wrong shape, with the status in the message.
      const rows: unknown = response.ok && (await response.json())
      if (!Array.isArray(rows)) throw new Error(`getSkills failed with status ${response.status}`)
      return rows
    },

    async createSkill(skill: NewSkillText): Promise<SkillResult<{ skill?: SkillRow }>> {
      // Cleaned before the check below, so that a name of blanks counts as missing.
      const name = cleanField('name', skill.name)
      const description = cleanField('description', skill.description)
      const content = cleanField('content', skill.content)
      // The description may stay empty.
      if (!name || !content) return { ok: false, error: 'missing-fields' }
      // The `prefer` header asks the service to send back the new row, which is how the caller
      // learns its id.
      return write(
        'createSkill',
        (user_id) => ({
          method: 'POST',
          headers: { prefer: 'return=representation' },
          body: { user_id, name, description, content, category: 'custom', tags: [], status: 'active' },
        }),
        async (response) => {
          // The row exists by now, so an unreadable answer must not turn the result into a
          // failure. It only leaves `skill` undefined.
          const rows: unknown = await response.json().catch(() => [])
          // The service sends a list even for a single new row.
          return { skill: (Array.isArray(rows) ? rows[0] : undefined) as SkillRow | undefined }
        },
      )
    },

    // A field that is left out keeps its stored value, while an empty description clears it.
    async updateSkill({ id, ...given }: { id: string } & Partial<NewSkillText>): Promise<SkillResult> {
      if (!id.trim()) return { ok: false, error: 'missing-id' }
      // `{ description: '' }` gives one pair with an empty value, and `{}` gives none.
      const fields = (['name', 'description', 'content'] as const).flatMap((field: SkillField) =>
        given[field] === undefined ? [] : [[field, cleanField(field, given[field])] as const],
      )
      // Name and content can't be emptied: a content of one blank is cleaned to an empty text and
      // refused here.
      const isEmptied = fields.some(([field, value]) => field !== 'description' && !value)
      if (fields.length === 0 || isEmptied) return { ok: false, error: 'missing-fields' }
      return change('updateSkill', id.trim(), 'PATCH', Object.fromEntries(fields))
    },

    async deleteSkill({ id }: { id: string }): Promise<SkillResult> {
      return id.trim() ? change('deleteSkill', id.trim(), 'DELETE') : { ok: false, error: 'missing-id' }
    },

    async setSkillActive({ id, active }: { id: string; active?: boolean }): Promise<SkillResult> {
      // Only an explicit `false` pauses a skill; leaving `active` out switches it on.
      const status = active === false ? 'paused' : 'active'
      return id.trim()
        ? change('setSkillActive', id.trim(), 'PATCH', { status })
        : { ok: false, error: 'missing-id' }
    },
  }
}
