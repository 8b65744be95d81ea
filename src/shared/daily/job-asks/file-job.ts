/*
 * Turns a request about files that arrive in a folder into a job draft with a task and a folder
 * trigger. `fileJob` looks for the condition at the start of the text, then at its end, and
 * `folderTrigger` builds the trigger from the named groups of the match. A match is not enough:
 * the other words must read as a task and the condition must point to files, or the result is
 * null.
 */
import { phrase } from '../../util/phrase-pattern.ts'
import { presentFields } from '../../util/present.ts'
import { capitalised } from '../../util/words.ts'
import type { FolderTrigger } from '../job-wording.ts'
import type { JobDraft } from '../scheduled-job.ts'
import { extensionsOf } from './file-kinds.ts'
import { isCommand, isRemark, tidyTask } from './task-words.ts'

const LANDS = phrase`
  (?:lands?|arrives?|appears?|shows? up|comes? in|turns? up|drops?|downloads?|finish(?:es)? downloading|
  (?:is|are|gets?|get) (?:downloaded|saved|added|put|dropped|moved|placed|created))`
/**
 * "a PDF file" fills `label`, "a PDF" fills `kind` and "PDFs" fills `kinds`, whose final "s" is
 * cut off later.
 */
const NEW_FILE = phrase`
  (?:something(?: new)?|anything|(?:(?:an?|any|some|the|every|each|another) )?(?:new )?(?:(?<label>\.?\w+(?: \w+)?) )??(?:files?|downloads?)|
  (?:an?|any|some|every|each|another) (?:new )?(?<kind>\.?\w+(?: \w+)?)|(?:new )?(?<kinds>\.?\w+s))`
const PLACE = phrase`(?:in|into|to|on|inside) (?:my |the )?`
const KNOWN_FOLDER = phrase`downloads|desktop|documents|pictures|movies|music`
const WHOLE_KNOWN_FOLDER = phrase`^${KNOWN_FOLDER}$`
/**
 * The order matters: a known folder ends the match at once, so "downloads rename it" needs no
 * comma. The lookahead after it leaves "Documents/Scans" to the path branch.
 */
const FOLDER = phrase`(?<folder>"[^"]{1,300}"|${KNOWN_FOLDER}(?![\w/\\])|(?:~|[a-z]:\\|/|${KNOWN_FOLDER}[/\\])[^\s,]*|[^,]{1,100}?(?= folder\b|,|$))(?: folder\b)?`
const WHEN_FILE = phrase`^(?:when(?:ever)?|each time|every time|any time|as soon as|once|if) ${NEW_FILE} ${LANDS} ${PLACE}${FOLDER}`
/** Tells a file in a folder from an email in an inbox and a message on the screen. */
const IN_FOLDER = phrase`\b(?:files?|folder)\b|["~/\\]|\b(?:${KNOWN_FOLDER})$`
/** The path may have spaces. */
const PATH_BEFORE_COMMA = phrase`(?<= )(?:~|[a-z]:\\|/)[^",]*(?=,)`
const FILE_LAST = phrase`^(?<task>.{3,}?),? (?=(?:when(?:ever)?|each time|every time|as soon as) )`

/** Returns null for what is no file. */
function folderTrigger({ 0: matched, groups = {} }: RegExpExecArray): FolderTrigger | null {
  const kind = groups.label ?? groups.kind ?? groups.kinds?.replace(/s$/, '')
  const extensions = kind ? extensionsOf(kind) : []
  const isExtension = kind !== undefined && extensions.includes(kind.toLowerCase())
  // "when an email lands in my inbox" stops here: "email" is no extension, and the words name no
  // file, path or known folder.
  if (!isExtension && !IN_FOLDER.test(matched)) return null
  const label = isExtension ? kind.toUpperCase() : kind
  const folder = groups.folder!.replace(/^"|"$/g, '').trim()
  return {
    kind: 'folder',
    folder: WHOLE_KNOWN_FOLDER.test(folder) ? capitalised(folder.toLowerCase()) : folder,
    ...presentFields({ label, extensions }),
  }
}

/** Reads "when a PDF lands in Downloads, rename it by its title", in either order. */
export function fileJob(said: string): JobDraft | null {
  const first = WHEN_FILE.exec(said)
  if (first) {
    const rest = said.slice(first[0].length)
    const task = tidyTask(rest)
    // After a comma any task that is no remark will do; without one it must be a known command.
    const isMeant = !isRemark(task) && (isCommand(task) || (rest.startsWith(',') && task !== ''))
    const quoted = said.replace(PATH_BEFORE_COMMA, '"$&"')
    // "/Volumes/My Disk, read it" first matches only up to "/Volumes/My", so the path is quoted
    // and read again. A quoted path no longer follows a space, which ends the recursion.
    if (!isMeant && quoted !== said) return fileJob(quoted)
    const trigger = isMeant && folderTrigger(first)
    return trigger ? { ask: task, trigger } : null
  }
  const [lead, task = ''] = FILE_LAST.exec(said) ?? []
  const last = lead === undefined ? null : WHEN_FILE.exec(said.slice(lead.length))
  // The condition must reach the end of the text. In "let me know when a file lands in the Acme
  // folder", 12 and 36 characters make up all 48.
  if (!last || lead!.length + last[0].length < said.length) return null
  const trigger = isCommand(task) && !isRemark(task) && folderTrigger(last)
  return trigger ? { ask: tidyTask(task), trigger } : null
}
