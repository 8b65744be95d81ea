/*
 * Sends one turn of a skill-building conversation to the backend and turns the loosely typed reply
 * into a SkillBuild. The step is trimmed and checked first, then a session token is fetched, and
 * only then is the request posted. Reply fields are read one by one with limits and fallbacks, so
 * a malformed reply still gives a usable result. The build id ties the turns together: it goes out
 * with the request and comes back in the result.
 */
import type { SkillBuildRequest } from '../../shared/backend/protocol/skill-builder.ts'
import type { SkillBuild, SkillBuildStep, SkillResult } from '../../shared/ipc/skills.ts'
import { asObject } from '../../shared/util/json.ts'
import { postFunction } from '../account/edge-post.ts'
import { cleanField, trimmedTo } from './skill-fields.ts'
import { refusalOf, type SkillsDeps } from './skills-store.ts'

const SKILL_BUILD_TIMEOUT_MS = 240_000
/** The longest skill, and what the page writes below it. */
const MESSAGE_MAX = 21_000
const REPLY_MAX = 600
const CATEGORY_MAX = 40
const TAGS_MAX = 8
const THOUGHTS_MAX = 6

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** Returns undefined for a skill without content, which is not finished. */
function readSkill(value: unknown): SkillBuild['skill'] {
  // A value that is no object becomes an empty one, so the content check below ends the read.
  const { name, description, category, tags, content } = asObject(value) ?? {}
  const text = cleanField('content', content)
  if (!text) return undefined
  return {
    name: cleanField('name', name),
    description: cleanField('description', description),
    category: trimmedTo(category, CATEGORY_MAX) || 'custom',
    tags: listOf(tags).slice(0, TAGS_MAX).map(String),
    content: text,
  }
}

function readBuild(value: unknown, askedId: string): SkillBuild {
  const reply = asObject(value) ?? {}
  // Read before the action, because a reply that says finalize without a finished skill is passed
  // on as ask.
  const skill = readSkill(reply.skill)
  // Thoughts without a label are dropped before the cut, so they don't use up the six places.
  const thoughts = listOf(reply.thoughts)
    .flatMap((thought) => trimmedTo(asObject(thought)?.label, REPLY_MAX) || [])
    .slice(0, THOUGHTS_MAX)
  return {
    buildId: trimmedTo(reply.build_id, REPLY_MAX) || askedId,
    action: reply.action === 'finalize' && skill ? 'finalize' : 'ask',
    message: trimmedTo(reply.message, REPLY_MAX),
    ...(skill && { skill }),
    ...(thoughts.length > 0 && { thoughts }),
  }
}

/** Runs one turn with the service's skill builder. Never rejects. */
export const createSkillBuilder =
  ({ config, getCurrentSession }: SkillsDeps) =>
  async ({ description, buildId, finalize }: SkillBuildStep): Promise<SkillResult<SkillBuild>> => {
    const message = trimmedTo(description, MESSAGE_MAX)
    const build_id = trimmedTo(buildId, REPLY_MAX)
    // An empty message is accepted only with finalize, which needs no further text.
    if (!message && finalize !== true) return { ok: false, error: 'missing-fields' }
    const request: SkillBuildRequest = {
      ...(build_id && { build_id }),
      ...(message && { message }),
      ...(finalize === true && { finalize }),
    }
    try {
      // Inside the try, so that a failing session lookup also ends as a result instead of a
      // rejection.
      const token = (await getCurrentSession())?.access_token
      if (!token) return { ok: false, error: 'signed-out' }
      const options = { token, timeoutMs: SKILL_BUILD_TIMEOUT_MS }
      const response = await postFunction(config, 'skill-builder', request, options)
      if (!response.ok) return refusalOf('buildSkill', response)
      // A body that is not JSON counts as an empty reply: the action is ask, and the id that was
      // sent is kept.
      return { ok: true, ...readBuild(await response.json().catch(() => ({})), build_id) }
    } catch (error) {
      console.warn('[jarn-desktop] buildSkill failed', error)
      const isTimeout = error instanceof DOMException && error.name === 'TimeoutError'
      return { ok: false, error: isTimeout ? 'timeout' : 'exception' }
    }
  }
