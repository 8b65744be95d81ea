import type { ReadCallRule } from '../../../../shared/connectors/catalog-entry.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { wordSet } from '../../../../shared/util/words.ts'

const READS = wordSet('get list search read fetch find query describe show count lookup view retrieve')
const WRITES = wordSet(
  `create update upsert delete remove insert set add write execute exec run eval modify edit move rename patch put post
  send publish invoke call trigger start stop apply import upload save commit push deploy`,
)
const METHOD_NAME = /^[a-z]\w{0,63}$/i

const wordsOf = (name: string): string[] => name.toLowerCase().match(/[a-z]+|\d+/g) ?? []
const splitCamelCase = (name: string) => name.replace(/([a-z\d])([A-Z])/g, '$1_$2')

/** Whether a tool's name alone marks it as a read. A server that the user added could call any tool read-only. */
export function untrustedServerToolReads(name: string): boolean {
  const words = wordsOf(splitCamelCase(name))
  return READS.has(words[0] ?? '') && ![...words, ...wordsOf(name)].some((word) => WRITES.has(word))
}

/** Whether a call to a tool that runs any method of a service changes something. */
export function readCallWrites({ methodArg }: ReadCallRule, args: JsonObject): boolean {
  if (!methodArg) return false
  const method = args[methodArg]
  if (typeof method !== 'string' || !METHOD_NAME.test(method)) return true
  return !untrustedServerToolReads(method.replace(/^(?:[Bb]atch|[Bb]ulk)(?=_|[A-Z])_*/, ''))
}
