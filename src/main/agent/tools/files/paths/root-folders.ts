import { wordsOf } from '../../../../../shared/ranking/words.ts'
import { phrase } from '../../../../../shared/util/phrase-pattern.ts'
import { EXTENSION } from '../../../../documents/file-types.ts'
import { USUAL_FOLDERS } from '../../../../safety/orders/usual-folders.ts'
import type { Home } from './home.ts'

const FORMAT = phrase`excel|xlsx|csv|markdown|word|pdf|slides|power ?point`
const NEW_FILE = phrase`(?:an?|one|new) (?:\S+ ){0,2}
  (?:files?|spreadsheets?|workbook|documents?|docs?|presentation|slide ?(?:deck|show)|${FORMAT})`
/** The same in German, French, Spanish, Italian and Portuguese. */
const FOREIGN_FILE = phrase`(?:eine?n?|une?|una?|uma?) (?:\S+ ){0,2}
  (?:datei|tabelle|dokument|fichier|tableur|archivo|hoja de c[áa]lculo|foglio di calcolo|planilha|documento?)`
/**
 * Matches one sentence of an ask. "Put these numbers into a spreadsheet" leaves its place and name open. "What is in this
 * document?" wants no file.
 */
const WANTS_FILE = phrase`^(?!.*\b(?:(?:did|do|have|is|are|was) (?:i|we|there)|did you)\b).*\b(?:
  (?:into|as|to|in) (?:${NEW_FILE}|${FORMAT})|
  (?:make|create|write|save|export|start|put)\b[^.?!]{0,40} ${NEW_FILE}|
  (?:save|export) the (?:summary|list|results?|table|report)|
  (?:make|create|write|draft)\b[^.?!]* save (?:it|this|that)|${FOREIGN_FILE})\b`

export function rootFolderOf(path: string, home: Home): string | undefined {
  const first = home.partsBelowRoot(path)[0]?.toLowerCase()
  return Object.keys(USUAL_FOLDERS).find((name) => name.toLowerCase() === first)
}

/**
 * The objection to a new file directly in a top-level folder that the ask has nothing to do with. `wantsFile` is set when
 * the user's words order one.
 */
export function unaskedRootFile(
  path: string,
  home: Home,
  asked: string,
  worked: ReadonlySet<string> | undefined,
  wantsFile = false,
): string | null {
  const root = home.partsBelowRoot(path).length === 2 && rootFolderOf(path, home)
  if (
    root === 'Documents' &&
    (wantsFile || asked.split(/\n|(?<=[.?!]) /).some((sentence) => WANTS_FILE.test(sentence)))
  )
    return null
  if (!root || USUAL_FOLDERS[root]!.test(asked) || worked?.has(root)) return null
  const stem = wordsOf(home.rules.basename(path).replace(EXTENSION, ''))
  const said = wordsOf(asked)
  if (stem.length > 0 && stem.every((word) => said.includes(word))) return null
  return `the user did not ask for a file there (~/${root}): write a file only where the user asked for one, or beside the files this ask works with (the folder you read them from); a fact to remember is memory_write save`
}
