/** The asks that the setup and the page "Examples" offer, in the words that they use. */
import { posix } from 'node:path'
import { unfenced } from '../../../src/main/connectors/paging/fenced-text.ts'
import {
  emptyInterpretation,
  type WirePlan,
  type WireStep,
  wirePlan,
  wireStep,
} from '../../../src/shared/loop/plan/wire-plan.ts'
import type { StepResult } from '../../../src/shared/loop/steps.ts'

/** Each with the known forms that do the same. */
const REWORDED: [offered: RegExp, known: string][] = [
  [/^explain what.s on my screen$/i, 'what does the screen say'],
  [/^look at what is open on my screen\b.*/i, 'what does the screen say'],
  [/^look at my open (.+?) window\b.*/i, 'what does $1 say'],
  [/^summarize what is open in my .+? tab \((.+)\) and pull out the key points$/is, 'what does $1 say'],
  [
    /^(?:open notes and write a packing list\b.*|write a packing list for the weekend into notes$|make a note with the packing list$)/i,
    'open Notes, then press cmd+s in Notes, then press New note in Notes, then type Packing list: socks, a warm jumper, toothbrush, charger, book into Notes, then press Save in Notes',
  ],
  [
    /^turn my notes or syllabus for (.+?) into a step-by-step study checklist\b.*/is,
    'open Notes, then press cmd+s in Notes, then press New note in Notes, then type Study plan for $1: read it once, write the main points down, test yourself, repeat the weak parts into Notes, then press Save in Notes',
  ],
  [
    /^read the open thread in (.+?) and draft a short reply\b.*/i,
    'type Thank you, I will write back tomorrow into $1',
  ],
]

/**
 * The first row that matches wins, and its "$1" is filled from the ask: "look at my open Notes
 * window" becomes "what does Notes say". A sentence that matches no row comes back unchanged, with
 * any fence still in it.
 */
export function inKnownForms(sentence: string): string {
  const [offered, known] = REWORDED.find(([pattern]) => pattern.test(sentence)) ?? []
  if (!offered || !known) return sentence
  // A tab's title comes in a fence.
  return sentence.replace(/\s*<\/?untrusted_data[^>]*>\s*/g, '').replace(offered, known)
}

/**
 * The first group of each pattern is the query: "find a simple recipe for soup" searches for "a
 * simple recipe for soup". The dot in "what.s" takes a straight or a curly apostrophe.
 */
const SEARCHES = [
  /^what.s (the weather like tomorrow)$/i,
  /^find (a simple recipe for .+)$/i,
  /^find (a quiet room by the sea for next weekend)$/i,
  /^research the top five competitors to this business: (.+?)\. put their\b/is,
  /^find ten potential customers online for this business: (.+?)\. list each\b/is,
  /^research this across several reliable sources\b.*?: (.+)$/is,
  /^find the best current price for (.+?) across\b/is,
]

/**
 * The keys are in lower case with their dot, the form in which sortDownloads looks them up. A type
 * that isn't here goes to "Other".
 */
const FOLDER_OF_TYPE: Record<string, string> = {
  '.pdf': 'Documents',
  '.txt': 'Documents',
  '.csv': 'Documents',
  '.md': 'Documents',
  '.png': 'Images',
  '.jpg': 'Images',
  '.jpeg': 'Images',
  '.dmg': 'Installers',
  '.pkg': 'Installers',
}

/**
 * Chains the steps: each waits for the one before it, so a, b and c get the "after" lists [], [a]
 * and [b]. That overwrites any "after" a step came with, and it needs distinct ids within a plan.
 * "continue" is the default, for plans whose results lead to a further one; "done" marks the last.
 */
const plan = (steps: WireStep[], next: 'continue' | 'done' = 'continue'): WirePlan =>
  wirePlan({
    interpretation: emptyInterpretation(next === 'done' ? 'do' : 'answer', 'result'),
    steps: steps.map((step, index) => ({ ...step, after: index > 0 ? [steps[index - 1]!.id] : [] })),
    next,
  })
const answer = (text: string) => plan([wireStep({ id: 'reply', tool: 'answer', text })], 'done')

/**
 * Keeps no state between calls: the results alone tell how far the sorting is. Without a listing
 * it asks for one, with a listing it plans the moves, and with verified moves it reports them. The
 * ids "list" and "move_1", "move_2" and so on link these stages, so they must change together.
 */
function sortDownloads(results: StepResult[]): WirePlan {
  const listed = results.find(({ id }) => id === 'list')
  if (!listed) return plan([wireStep({ id: 'list', tool: 'files', action: 'list', target: '~/Downloads' })])
  // Moves in any other state are left out of the number that the user is told.
  const moved = results.filter(({ id, state }) => id.startsWith('move') && state === 'verified')
  if (moved.length > 0) return answer(`I sorted ${moved.length} files of your Downloads into folders.`)
  // Expects one name on each line. Names without an extension or with a slash are passed over, and
  // so are downloads that a browser has not finished.
  const files = unfenced(listed.out ?? '')
    .split('\n')
    .map((line) => line.trim())
    .filter((name) => /^[^/]+\.\w+$/.test(name) && !/\.(?:crdownload|download|part)$/.test(name))
  // "Report.PDF" goes to ~/Downloads/Documents/Report.PDF: the extension is lowered only for the
  // lookup, and the name keeps its case.
  return files.length > 0
    ? plan(
        files.map((name, index) =>
          wireStep({
            id: `move_${index + 1}`,
            tool: 'files',
            action: 'move',
            effect: 'change',
            target: `~/Downloads/${name}`,
            input: JSON.stringify({
              to: `~/Downloads/${FOLDER_OF_TYPE[posix.extname(name).toLowerCase()] ?? 'Other'}/${name}`,
            }),
          }),
        ),
      )
    : answer('Your Downloads hold no files to sort.')
}

/** The texts of the first two steps of the practice project's roadmap. */
const SHOP_FILES: Record<string, string> = {
  'README.md':
    '# shop\n\nAdds the tax to a net price, for whoever writes the bills of a small shop.\n\n`npm test` checks it.\n',
  'PLAN.md':
    '# Next\n\n1. Several products in one total. It needs a list of prices.\n2. A discount. It needs a second argument.\n3. A printed bill. It needs the name of each product.\n',
}

function writeFile(target: string, text: string, results: StepResult[]): WirePlan {
  // A file that exists already ends in a reply instead of a second attempt: for
  // ~/Documents/website.html it says "website.html is already in Documents."
  if (results.some(({ error }) => error === 'exists'))
    return answer(`${posix.basename(target)} is already in ${posix.basename(posix.dirname(target))}.`)
  // The order matters, since plan() makes the opening wait for the writing.
  return plan(
    [
      wireStep({ id: 'write', tool: 'files', action: 'write', target, text, effect: 'change' }),
      // The practice browser shows no files.
      wireStep({ id: 'show', tool: 'open', target }),
    ],
    'done',
  )
}

function writeShopFile(ask: string, results: StepResult[]): WirePlan | undefined {
  // The name of the file has to be on the first line of the ask, because the dot in this pattern
  // doesn't cross a line break.
  const [, name = ''] =
    /^(?:Read the code of|Look at what) shop\b.* write a (?:short )?(\w+\.md)\b/.exec(ask) ?? []
  // The folder stands on a line of its own anywhere in the ask. Without it, or for a file that
  // SHOP_FILES doesn't hold, there is no plan.
  const folder = /^Folder: (.+)$/m.exec(ask)?.[1]
  const text = SHOP_FILES[name]
  return folder && text ? writeFile(`${folder}/${name}`, text, results) : undefined
}

/** Returns undefined for an ask that is not offered, or that has known forms. */
export function offeredPlan(ask: string, results: StepResult[]): WirePlan | undefined {
  // Several patterns below end at the end of the sentence, so "what's the weather like tomorrow?"
  // would not match with its question mark.
  const sentence = ask.trim().replace(/[.?!]$/, '')
  // A pattern that doesn't match adds nothing to the list, so the first entry comes from the
  // earliest one that does.
  const query = SEARCHES.flatMap((pattern) => pattern.exec(sentence)?.[1] ?? [])[0]
  if (query) {
    const input = JSON.stringify({ query })
    // Left at "continue", because the search has only fetched results and nothing has been
    // answered yet.
    return plan([wireStep({ id: 'search', tool: 'service', target: 'web_search', input })])
  }
  // Jarn pauses music that plays without a model.
  if (/^pause the music$/i.test(sentence)) return answer('No music is playing.')
  // The one ask here that takes several rounds, hence the results.
  if (/^sort my downloads folder\b/i.test(sentence)) return sortDownloads(results)
  if (/^check the open spreadsheet\b/i.test(sentence)) return answer('No spreadsheet is open.')
  // The idea is all that follows the first colon and space after the opening words, over several
  // lines if need be.
  const idea = /^build me a one-page website for this idea\b.*?: (.+)$/is.exec(sentence)?.[1]
  // The shop's files come last, and their undefined is also the result for an ask that nothing
  // here knows.
  if (!idea) return writeShopFile(sentence, results)
  const site = `<!doctype html><title>${idea}</title><h1>${idea}</h1><p>Write to us to book a day.</p>`
  return writeFile('~/Documents/website.html', site, results)
}
