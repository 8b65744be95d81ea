/*
 * Decides whether a send may go to the session that the planner chose, by comparing that choice
 * with the user's own words. The tests run from the clearest sign to the weakest: the session in
 * front, a quoted name, an agent or project in the sentence, "the other one", and last the session
 * talked about before. The first test that applies settles the answer, so their order matters. A
 * refusal describes the candidates, so that the planner can correct the target or ask the user.
 */
import type { SessionRow } from '../../../../../shared/loop/situation.ts'
import { matchSession } from '../../../targets/match-session.ts'
import { describe } from './describe.ts'
import {
  namesNothing,
  phraseUniquelyIdentifiesAgent,
  saidCarries,
  sessionsSaidByWord,
} from './session-words.ts'

/**
 * The first part must fit the whole name: "the current tab" passes, "the current project" does
 * not. The words "in front" count anywhere.
 */
const FRONT_WORDS =
  /^(?:the |my )?(?:front|frontmost|current|active|open|this|this one)(?: (?:one|session|terminal|tab|agent|window))?$|\bin front\b/i
/**
 * "The other claude" and a bare "the other" fit, while "the other day" does not.
 */
const OTHER_WORDS =
  /\b(?:the )?other (?:one|session|terminal|tab|agent|claude|codex|window)\b|\bthe other\b(?! (?:day|way|thing|side))/i
/** "Tell this one to add tests", but not "use this terminal theme". */
const TOLD_IN_FRONT =
  /\b(?:tell|ask|let|have|get) (?:this|the (?:front|current|open)) (?:one|session|terminal|tab|agent|window)\b/i
const ALL_WORDS =
  /\b(?:tell|ask|let|have) (?:them )?(?:both|all)\b|\b(?:both|all|each|every)(?: of)?(?: the| my)? (?:agents?|sessions?|claudes?|terminals?)\b/i
/** The word after it is whom the user speaks to, as opposed to what they speak of or a file such as CLAUDE.md. */
const ADDRESSED =
  /\b(?:tell|ask|let|have|get|give|hand|message|to|in|into) (?:the |my |our )?([\w-]+)(?![\w-]*[./]\w)/gi

interface SendContext {
  /** The user's words of the ask. */
  said?: string
  /** The sessions that the conversation has used, newest first. */
  talkedAbout: readonly string[]
}

/**
 * A name_mismatch means that the words point away from the chosen session; needs_name means that
 * they don't settle which one is meant.
 */
type SendCheck = { ok: true } | { ok: false; error: 'name_mismatch' | 'needs_name'; out: string }

const OK: SendCheck = { ok: true }
const mismatch = (out: string): SendCheck => ({ ok: false, error: 'name_mismatch', out })
const needsName = (out: string): SendCheck => ({ ok: false, error: 'needs_name', out })

/** Checks before anything is typed whether a send goes to the session that the user means. */
export function sendTargetCheck(
  id: string,
  named: string,
  rows: readonly SessionRow[],
  { said, talkedAbout }: SendContext,
): SendCheck {
  const target = rows.find((row) => row.id === id)
  // An id without a row gives nothing to compare, so this check lets it pass.
  if (!target) return OK
  const show = (...ids: string[]) => describe(rows, ids)
  const sameKind = rows.filter(({ kind }) => kind === target.kind)
  const idsOf = (some: readonly SessionRow[]) => some.map((row) => row.id)

  // Words that the user never said are the planner's own.
  const name = said === undefined || saidCarries(said, named) ? named.trim() : ''
  // With a shell in front, "tell this one" can mean the agent that the conversation is about.
  const fronts = (name ? sameKind : rows).filter(
    ({ front, kind }) => front && (kind === target.kind || kind !== 'shell'),
  )
  // Needs a fitting session in front; without one, the sentence falls through to the later tests.
  const isToldInFront = !name && fronts.length > 0 && TOLD_IN_FRONT.test(said ?? '')
  if (FRONT_WORDS.test(name) || isToldInFront) {
    return target.front
      ? OK
      : mismatch(
          `the user meant the session in front (${show(...idsOf(fronts)) || 'none of this kind'}), not ${show(id)}; nothing sent`,
        )
  }
  // A name that says something is settled by checkName alone. Everything below deals with sends
  // that have no usable name.
  if (!namesNothing(name, rows)) return checkName(target, name, rows)

  if (said !== undefined) {
    // When the user means all of them, a send to any single one is right.
    if (ALL_WORDS.test(said)) return OK
    // "Tell codex to fix CLAUDE.md" yields "codex fix": the file name adds no word, so it can't
    // pass for the agent Claude. matchAll works on a copy of the pattern, so the g flag leaves no
    // state between calls.
    const addressed = [...said.matchAll(ADDRESSED)].map(([, word]) => word).join(' ')
    const isNamed = (row: SessionRow) => phraseUniquelyIdentifiesAgent(addressed, row, rows)
    const others = rows.filter(isNamed)
    // Only an agent of another kind is a mismatch here; sessions of the same kind are told apart
    // below.
    if (others.length === 1 && others[0] !== target && others[0]!.kind !== target.kind)
      return mismatch(`the user said ${show(others[0]!.id)}, not ${show(id)}; nothing sent`)
  }
  if (sameKind.length > 1 && said !== undefined) {
    // A project's name counts more than the words of a title, such as "Fix the login test".
    const untitled = sameKind.map((row) => ({ ...row, title: undefined }))
    // Tries the rows without titles first, then with them, and takes the first result with exactly
    // one id. None or several ids decide nothing, and the checks go on.
    const [meant] =
      [untitled, sameKind].map((some) => sessionsSaidByWord(said, some)).find(({ length }) => length === 1) ??
      []
    if (meant)
      return meant === id ? OK : mismatch(`the user said ${show(meant)}, not ${show(id)}; nothing sent`)
  }

  const [last] = talkedAbout
  const isOfKind = (other: string) => sameKind.some((row) => row.id === other)
  // "The other one" needs something to differ from, so it counts only when the last session used
  // is of the target's kind.
  if (said !== undefined && OTHER_WORDS.test(said) && last && isOfKind(last)) {
    if (id === last)
      return mismatch(
        `the user said the other one, not ${show(id)} (the one last talked about); nothing sent`,
      )
    // Earlier sessions of the conversation come first. If there are none and exactly two of the
    // kind are open, the one that isn't last is meant: with s2 and s4 open and s4 last, that is
    // s2. With three open, the list stays empty and the user is asked.
    const used = talkedAbout.slice(1).filter(isOfKind)
    const others =
      used.length === 0 && sameKind.length === 2 ? idsOf(sameKind).filter((other) => other !== last) : used
    if (others.length === 1)
      return others[0] === id
        ? OK
        : mismatch(`the user said the other one: ${show(others[0]!)}, not ${show(id)}; nothing sent`)
    return needsName(
      others.includes(id)
        ? `"the other one" fits several sessions this conversation used: ${show(...others)}; ask which; nothing sent`
        : '"the other one" is unclear: no other session was used in this conversation; ask which; nothing sent',
    )
  }
  if (sameKind.length < 2) return OK
  // The last session may be of any kind but must still be open. A send elsewhere then needs a
  // name, even if the target's kind was never mentioned.
  if (last && rows.some((row) => row.id === last))
    return last === id
      ? OK
      : needsName(
          `the user did not name a session; the one last talked about is ${show(last)}, not ${show(id)}; send there, or ask; nothing sent`,
        )
  return needsName(
    `${sameKind.length} ${target.kind} sessions are open; put the user's words for the one they mean in input.named, or ask which; nothing sent`,
  )
}

function checkName({ id, kind }: SessionRow, name: string, rows: readonly SessionRow[]): SendCheck {
  const match = matchSession({ name, kind }, rows)
  if (match.kind === 'one')
    return match.id === id
      ? OK
      : mismatch(`"${name}" fits ${describe(rows, [match.id])}, not ${describe(rows, [id])}; nothing sent`)
  // Several fits are refused even when the chosen session is among them, since the name alone
  // doesn't prove the choice.
  if (match.kind === 'ambiguous') {
    const candidates = describe(rows, match.ids)
    return needsName(
      match.ids.includes(id)
        ? `"${name}" fits several: ${candidates}; ask which`
        : `"${name}" fits several, not ${id}: ${candidates}; ask which`,
    )
  }
  // Lists the open sessions of the kind, so the planner sees what it could have meant.
  const same = rows.filter((row) => row.kind === kind).map((row) => row.id)
  return mismatch(
    `no open session fits "${name}" (${kind}: ${describe(rows, same) || 'none'}); look at windows for a terminal titled like it, else ask; nothing sent`,
  )
}
