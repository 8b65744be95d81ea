/*
 * Combines a corrected command with the parts of the original ask that the correction leaves
 * untouched. Both texts are first reduced to imperatives, then the original is split into clauses
 * that are compared with the correction by verb and by content words. A clause with the same verb
 * is dropped or has its object swapped; any other clause survives if the correction says too
 * little of it. The corrected command comes first in a joined result.
 */
import { normText } from '../../util/norm-text.ts'
import { imperativeOf } from '../imperative.ts'
import { hasVerbHead } from '../verbs.ts'
import { replaceObject } from './replace-object.ts'
import { OBJECT_STOP_RE } from './spans.ts'

export const contentTokens = (text: string): string[] =>
  [...new Set(normText(text).split(' '))].filter((word) => word && !OBJECT_STOP_RE.test(word))

/** Splits a command where another command begins, so that "salt and pepper" stays one clause. */
function clausesOf(command: string): string[] {
  // A joint counts only if the 40 characters after it begin with a verb. Otherwise `start` stays
  // put and the text runs on in the same clause.
  const clauses: string[] = []
  let start = 0
  for (const { 0: joint, index } of command.matchAll(/[,;.]? (?:and then|and|then) |[,;.] /gi)) {
    const next = index + joint.length
    if (!hasVerbHead(command.slice(next, next + 40))) continue
    clauses.push(command.slice(start, index))
    start = next
  }
  return [...clauses, command.slice(start)]
}

/**
 * A particle belongs to the verb, so "go to" and "go" are different head verbs.
 */
const HEAD_VERB_RE = /^\w+(?:\s+(?:to|up|into|on|at)\b)?/i
const headVerbOf = (command: string) => HEAD_VERB_RE.exec(command)?.[0].toLowerCase().replace(/\s+/, ' ')

/** Returns one command that carries the correction and whatever else the original asked for. */
export function mergeWithOriginal(corrected: string, original: string): string {
  const head = imperativeOf(corrected)
  const command = imperativeOf(original)
  if (!head || !command) return head || command

  const said = contentTokens(head)
  const verb = headVerbOf(head)
  // Prefixes count in both directions, so "report" covers "reports" and the reverse. Said words of
  // three letters or fewer must match exactly, since they begin too many others.
  const isSaid = (token: string) =>
    said.some(
      (word) => word === token || (word.length > 3 && (token.startsWith(word) || word.startsWith(token))),
    )
  const kept: string[] = []
  for (const clause of clausesOf(command)) {
    const tokens = contentTokens(clause)
    if (verb && headVerbOf(clause) === verb) {
      // Two short clauses with one verb differ just in their object: "open Figma" takes the place
      // of "open Notes", which is therefore not kept.
      if (tokens.length <= 2 && said.length <= 2) continue
      const changed = replaceObject(clause, head.replace(HEAD_VERB_RE, '').trim())
      // The whole command is returned with this clause changed in place, so the other clauses keep
      // their order. The replacer function keeps a "$&" in the text literal.
      if (changed && changed !== clause) return command.replace(clause, () => changed)
    }
    // "Delete the report" shares none of its two content words with "archive it", and 0 < 1 keeps
    // it. A clause without content words gives 0 < 0 and is dropped.
    if (tokens.filter(isSaid).length < tokens.length / 2) kept.push(clause)
  }
  return [head, ...kept].join(' and ')
}
