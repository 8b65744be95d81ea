/*
 * Looks up the words of topic texts in a map from normalized names to commands. Each text is read
 * from left to right, and at each word the longest run that names a command wins. The result has
 * one command per name; where several share a form, the ask decides between them.
 */
import type { AtlasCommand, AtlasTopic } from '../../../../shared/atlas/document.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { rankReferences } from '../ranking/rank-references.ts'
import { nameWords, type Rankable } from '../ranking/rankable.ts'

const WORD = /[\p{L}\p{N}][\p{L}\p{M}\p{N}'’/-]*/gu
const MAX_FORM_WORDS = 4
const FORM_MIN = 2
const PLURAL_MIN = 4

type Forms = ReadonlyMap<string, readonly Rankable<AtlasCommand>[]>

function formsOf(commands: readonly Rankable<AtlasCommand>[]): Forms {
  const filed = commands.flatMap((command) =>
    [...new Set([...command.keys, normText(nameWords(command.row.name))])]
      .filter((form) => form.length >= FORM_MIN)
      .map((form) => ({ form, command })),
  )
  const byForm = Map.groupBy(filed, ({ form }) => form)
  return new Map([...byForm].map(([form, entries]) => [form, entries.map(({ command }) => command)]))
}

function commandsAt(forms: Forms, words: readonly string[]): readonly Rankable<AtlasCommand>[] | undefined {
  // Only the first word of a run needs a capital, so "Free transform" can match but "fill" within
  // a sentence can't.
  if (!/^\p{Lu}/u.test(words[0]!)) return undefined
  const text = normText(words.join(' '))
  // The exact form is tried first, so a command named "Layers" wins over "Layer".
  const isPlural = text.length >= PLURAL_MIN && text.endsWith('s')
  return forms.get(text) ?? (isPlural ? forms.get(text.slice(0, -1)) : undefined)
}

/** Finds the commands that topics name in capitals, such as "choose Free Transform", in the order of their mention. */
export function commandsNamedIn(
  topics: readonly AtlasTopic[],
  commands: readonly Rankable<AtlasCommand>[],
  ask: string,
): AtlasCommand[] {
  if (topics.length === 0) return []
  const forms = formsOf(commands)
  const named = new Map<string, AtlasCommand>()
  for (const text of topics.flatMap(({ title, steps, uiLabels }) => [title, ...steps, ...uiLabels])) {
    const words = text.match(WORD) ?? []
    for (let at = 0; at < words.length; at++) {
      // Longer runs go first, or "Layer Mask" would be taken for a command "Layer".
      for (let count = Math.min(MAX_FORM_WORDS, words.length - at); count > 0; count--) {
        const found = commandsAt(forms, words.slice(at, at + count))
        if (!found) continue
        const key = found[0]!.row.name.toLowerCase()
        // When no candidate fits the ask, the first one filed under the form is taken.
        if (!named.has(key)) named.set(key, rankReferences(found, ask)[0] ?? found[0]!.row)
        // The loop adds one more: after a match of three words at 5, reading goes on at 8.
        at += count - 1
        break
      }
    }
  }
  return [...named.values()]
}
