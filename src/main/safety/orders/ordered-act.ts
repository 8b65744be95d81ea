import { DURATION } from '../../../shared/asks/times/duration.ts'
import { isWithin } from '../../../shared/util/is-within.ts'
import { orderingPart } from './own-words.ts'
import { USUAL_FOLDERS } from './usual-folders.ts'
import {
  ASKS_FOR_RUN,
  anyWord,
  type OrderKind,
  ordersSomething,
  ordersTo,
  WHAT_FAILS,
  WHEN,
} from './verbs.ts'

export interface ActPlace {
  path: string
  /** The path as the user reads it, from "~". */
  shown: string
}

/** An act that a plan is about to do on this computer. */
export type Act =
  /** Writes a new file or folder, or into one that exists. `text` is what would stand there. */
  | { does: 'create' | 'edit'; at: ActPlace; text?: string }
  /** Moves or renames a file or folder. */
  | { does: 'move'; at: ActPlace; to: ActPlace }
  /** Runs the code of a project. */
  | { does: 'build'; at: ActPlace }
  /** Runs a line that may change something in the user's terminal. */
  | { does: 'command'; at: ActPlace; line: string }
  /** Closes an app or its window. */
  | { does: 'close'; app: string }
  /** Gives a coding agent this job. */
  | { does: 'delegate'; at: ActPlace; agent: string; text: string }
  /** Starts background work in a copy of a project, whose changes the user applies later. */
  | { does: 'work'; at: ActPlace; text: string }
  /** Keeps this for later, such as a reminder or a scheduled job. */
  | { does: 'plan'; text: string }

/** Coding agents follow these files in every later session. */
const INSTRUCTS =
  /(?:^|[\\/])(?:(?:claude|agents?|gemini|skill|copilot-instructions)(?:\.local)?\.md|\.(?:cursor|windsurf|cline)?rules|\.(?:claude|cursor|codex|agents|github[\\/]instructions)[\\/].+)$/i
const NAMES_INSTRUCTIONS = anyWord(
  String.raw`claude|agents?|codex|gemini|cursor|copilot|skills?|rules?|instructions?|guidelines|conventions|
  anweisung\p{L}*|regeln?|consignes?|règles?|instrucciones|reglas?|istruzioni|regol[ae]|instruções|regras?`,
)

/** "Sort the files", "Räum den Ordner auf": any file can be meant. */
const ANY_FILE = anyWord(
  String.raw`files?|folders?|director(?:y|ies)|documents?|docs|everything|all of (?:it|them)|
  datei(?:en)?|ordner|verzeichnis\p{L}*|dokumente?n?|unterlagen|alles|fichiers?|dossiers?|tout|archivos?|carpetas?|documentos?|todo|
  cartell[ae]|document[io]|tutto|arquivos?|ficheiros?|pastas?|tudo`,
)
/** The words for a file of such a type. */
const KINDS: readonly [type: RegExp, words: RegExp][] = [
  [
    /\.(?:png|jpe?g|heic|gif|webp|tiff?|svg)$/i,
    anyWord(
      'photos?|pictures?|images?|screen ?shots?|scans?|bild(?:er)?|fotos?|bildschirmfotos?|captures?|im[áa]gen(?:es)?|immagin[ei]|imagens?',
    ),
  ],
  [/\.(?:mp4|mov|mkv|avi|webm)$/i, anyWord('videos?|movies?|films?|recordings?|vídeos?|filme?')],
  [/\.(?:mp3|wav|m4a|flac|aiff?)$/i, anyWord('songs?|music|audio|recordings?|musik|musique|música|musica')],
  [
    /\.(?:xlsx?|csv|tsv|numbers|ods)$/i,
    anyWord(
      String.raw`spread ?sheets?|sheets?|tables?|workbooks?|excel|lists?|tabellen?|listen?|tableau\w*|listes?|tablas?|hojas?|tabell[ae]|planilhas?`,
    ),
  ],
  [
    /\.(?:pdf|docx?|odt|rtf|pages)$/i,
    anyWord(
      String.raw`pdfs?|letters?|invoices?|papers?|rechnung\w*|briefe?|factures?|lettres?|facturas?|cartas?|fattur[ae]|letter[ae]`,
    ),
  ],
  [/\.(?:md|txt)$/i, anyWord('notes?|lists?|texts?|notizen?|listen?|notas?|listas?|not[ae]|list[ae]')],
  [/\.(?:zip|dmg|pkg|exe|msi|tar|gz|7z)$/i, anyWord('archives?|zips?|installers?|downloads?|archive?')],
]
/** "Pasta 11 min, eggs 7" sets timers. */
const TIMES = anyWord(
  `timers?|countdowns?|alarms?|reminders?|wecker|erinnerung|minuteur|rappel|temporizador|recordatorio|promemoria|lembrete|
  \\d+ ?(?:s|h|sec|sek|min|hour|hr|stunde|heure|hora|or[ae]|seg)\\p{L}*`,
)
/** "Extract the prices into a spreadsheet" */
const INTO_FILE = anyWord(
  `(?:into|as|to|in) (?:an?|one|new) (?:\\S+ ){0,2}(?:files?|spreadsheet|workbook|document|doc|presentation|csv|pdf)|
  als (?:datei|textdatei|tabelle|dokument|pdf)|in (?:eine|ein|einer|einem) (?:datei|tabelle|dokument|pdf)|en pdf|(?:dans|en|como|in) une?[ao]? (?:fichier|tableau|document|archivo|tabla|documento|pdf|file|tabella|arquivo|tabela)`,
)
/** "Show me the shop" starts its server. */
const SHOWS = anyWord(
  `open|show|preview|öffne|zeige?|ouvr\\p{L}*|montr\\p{L}*|abr[aei]\\p{L}*|mu[eé]str\\p{L}*|apri|mostr\\p{L}*`,
)
const CLOSES = anyWord(
  `quit|exit|close|kill|end|shut|(?<!you(?: are|'re) )(?:done|finished) with|out of (?:my|the) way|schlie(?:ß|ss)\\p{L}*|beend\\p{L}*|mach\\p{L}* zu|zumachen|ferm\\p{L}*|quitt\\p{L}*|cierr\\p{L}*|cerrar|sal[ei]r?|
  chiud\\p{L}*|esci|fech\\p{L}*|encerr\\p{L}*|sair`,
)
/** "Tell it to use tabs" means the agent that is spoken of. */
const AGENT = anyWord(
  'agents?|(?:tell|ask|let) (?:it|him|them|both|this one|the (?:[\\w-]+ ){1,3}one)|sag (?:ihm|es)|dis-lui|dile|digli|diga',
)
const NAMES_WORK = anyWord(
  `background|projects?|repo(?:sitor(?:y|ies))?|code(?:base)?|tests?|commits?|dependencies|vulnerabilities|hintergrund|projekte?|arrière-plan|projets?|segundo plano|proyectos?|progett[oi]|
  projetos?`,
)
/** "letter.txt" names one file, and no other. */
const FILE_NAME =
  /(?<![\p{L}\p{N}@/.])[\p{L}\p{N}_-][\p{L}\p{N}._-]*\.(?!com\b|org\b|net\b|io\b)[a-z][a-z\d]{1,4}(?![\p{L}\p{N}])/giu
const PATHS = /(?:~|(?<!\S))\/[\w./-]+/g
const SHORT = 4

const plain = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()
const wordsOf = (text: string): string[] => plain(text).match(/\p{L}{2,}|\d{2,}/gu) ?? []

/** "Photo" and "photos", "Rechnung" and "Rechnungen" are the same. */
const isSameWord = (one: string, other: string): boolean =>
  one === other ||
  (Math.min(one.length, other.length) >= SHORT &&
    Math.abs(one.length - other.length) <= 3 &&
    (one.startsWith(other) || other.startsWith(one)))

const partsOf = (path: string) => path.split(/[\\/]/).filter((part) => part && part !== '~')
const nameOf = (path: string) => partsOf(path).at(-1) ?? ''

/** Whether the words name the file, a folder around it, or files of its type. */
function namesFile(said: string, path: string): boolean {
  const words = wordsOf(said)
  const names = partsOf(path).flatMap(wordsOf)
  if (names.some((name) => name.length >= SHORT - 1 && words.some((word) => isSameWord(word, name))))
    return true
  if (USUAL_FOLDERS[partsOf(path)[0] ?? '']?.test(said)) return true
  return ANY_FILE.test(said) || KINDS.some(([type, words]) => type.test(path) && words.test(said))
}

/** Whether the words say all of the text, such as a timer's label. Short words and numbers don't tell. */
function namesAll(said: string, text: string): boolean {
  const words = wordsOf(said)
  const wanted = wordsOf(text).filter((word) => word.length >= SHORT)
  return (
    wanted.length > 0 &&
    !/\d{3}/.test(text) &&
    wanted.every((word) => words.some((each) => isSameWord(each, word)))
  )
}

const namesFolder = (said: string, folder: string): boolean => {
  const words = wordsOf(said)
  const name = wordsOf(nameOf(folder))
  return name.length > 0 && name.every((part) => words.some((word) => isSameWord(word, part)))
}

/** Whether the words name files by name, and not this one. */
function namesOthers(said: string, path: string): boolean {
  const named = (said.match(FILE_NAME) ?? []).map(plain)
  return named.length > 0 && !named.includes(plain(nameOf(path)))
}

/** "Call the travel plan "Island trip"" names the file, and in quotes or without them its new name. */
function namesRename(own: string, said: string, { at, to }: Extract<Act, { does: 'move' }>): boolean {
  const [from, into] = [at, to].map(({ shown }) => partsOf(shown).slice(0, -1).join('/'))
  return (
    from === into &&
    namesFile(own, nameOf(at.shown)) &&
    namesAll(said, nameOf(to.shown).replace(/\.\w+$/, ''))
  )
}

/** Whether coding agents take orders from the file in every later session. */
export const isInstructions = ({ shown }: ActPlace): boolean => INSTRUCTS.test(shown)

/**
 * Whether one of the user's sentences orders the act, in the languages of `ordersTo`. `openFolders` are those of the user's
 * terminals: "Fix the build" means the project that is open.
 */
export function isOrderedAct(
  act: Act,
  said: readonly string[],
  openFolders: readonly string[] = [],
): boolean {
  const own = said.map(orderingPart)
  const all = own.join('\n')
  const orders = (kind: OrderKind) => own.some((text) => ordersTo(kind, text))
  const repairs = () => orders('run') || WHAT_FAILS.test(all)
  const isOpen = (place: ActPlace) => openFolders.some((folder) => isWithin(place.path, folder))
  const isMeant = (place: ActPlace) => namesFolder(all, place.shown) || isOpen(place)
  switch (act.does) {
    case 'plan':
      return (
        orders('plan') ||
        own.some((text) => WHEN.test(text) && ordersSomething(text)) ||
        ((TIMES.test(all) || DURATION.test(all)) && !orders('read')) ||
        namesAll(all, act.text)
      )
    case 'build':
      return (repairs() || orders('change') || SHOWS.test(all) || ASKS_FOR_RUN.test(all)) && isMeant(act.at)
    case 'command': {
      const { at, line } = act
      const [program = ''] = wordsOf(line)
      const isPlaceMeant = isMeant(at) || (line.match(PATHS) ?? []).some((path) => namesFolder(all, path))
      return (
        repairs() ||
        orders('change') ||
        ((SHOWS.test(all) || ASKS_FOR_RUN.test(all)) && isPlaceMeant) ||
        wordsOf(all).includes(program)
      )
    }
    case 'close':
      return CLOSES.test(all)
    case 'delegate': {
      const isNamed = wordsOf(all).includes(wordsOf(act.agent)[0]!) || AGENT.test(all)
      return isNamed || repairs() || orders('change')
    }
    case 'work':
      // A project that is only open is not meant by "Summarise this".
      return namesFolder(all, act.at.shown) || repairs() || orders('change') || NAMES_WORK.test(all)
    default: {
      const { does, at } = act
      const isChange =
        orders('change') || (isOpen(at) && repairs()) || (does === 'create' && INTO_FILE.test(all))
      if (isInstructions(at) || (does === 'move' && isInstructions(act.to)))
        return isChange && NAMES_INSTRUCTIONS.test(all)
      if (does === 'move' && namesRename(all, said.join('\n'), act)) return true
      // A translation of "letter.txt" becomes "letter-de.txt".
      if (!isChange)
        return (
          does === 'create' && (all.match(FILE_NAME) ?? []).some((name) => namesFile(name, nameOf(at.shown)))
        )
      const isOther = namesOthers(all, at.shown)
      if (does === 'move') return !isOther && (namesFile(all, at.shown) || namesFile(all, act.to.shown))
      return does === 'create' || isOpen(at) || !isOther
    }
  }
}
