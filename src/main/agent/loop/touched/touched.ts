import type { AskTouched, SavedNote } from '../../../../shared/loop/outcome.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { type ActionLogEntry, entriesOf, keptSteps } from '../action-log/entries.ts'
import { didRun } from '../turn/steps/ran.ts'
import { askLinks, UNDONE_STATES } from './ask-links.ts'

const LIST_MAX = 6
const APP_NAME_MAX = 60
const MEMORY_TEXT_MAX = 180
/** Addresses, paths, file and host names, handles and Jarn itself. */
const NON_APP_TARGET_RE = /[/\\:]|\.[a-z]{2,}$|^(?:[wts]\d+|front|jarn(?: desktop)?)$/i
const GUI_INTERACTION_TOOLS = ['computer']

/** Texts that are distinct in any letter case, as first written. */
function createTextList() {
  const texts = new Map<string, string>()
  return {
    /** Returns whether the text is new. */
    add(text: string): boolean {
      if (!text || texts.has(text.toLowerCase())) return false
      texts.set(text.toLowerCase(), text)
      return true
    },
    first: () => [...texts.values()].slice(0, LIST_MAX),
  }
}

function askApps(entries: readonly ActionLogEntry[]): string[] {
  const apps = createTextList()
  const add = (value: unknown) => {
    const name = oneLine(textOr(value, ''))
    return name.length <= APP_NAME_MAX && !NON_APP_TARGET_RE.test(name) && apps.add(name)
  }
  const fronts = new Map(
    entriesOf(entries, 'plan').flatMap(({ turn, front }) => (front ? [[turn, front.app]] : [])),
  )
  const lastFront = entriesOf(entries, 'end')[0]?.front?.app
  for (const { turn, target, result } of keptSteps(entries)) {
    if (UNDONE_STATES.includes(result.state)) continue
    const inFront = result.checks
      .filter(({ kind }) => kind === 'front_is')
      .map(({ observed, target }) => (observed && observed !== 'found' ? observed : target))
    const added = [...(result.tool === 'open' ? [target] : []), ...inFront].filter(add)
    if (added.length > 0) continue
    if (GUI_INTERACTION_TOOLS.includes(result.tool)) add(fronts.get(turn))
    // A window that was open already is known by its handle only.
    else if (result.tool === 'open' && inFront.includes('front')) add(lastFront)
  }
  return apps.first()
}

/** Notes and skills. The check of a saved note names its id. */
function askMemories(entries: readonly ActionLogEntry[]): SavedNote[] {
  const notes = new Map<string, SavedNote>()
  for (const { action, sent = '', result } of entriesOf(entries, 'step')) {
    if (result.tool !== 'memory_write' || !didRun(result) || action === 'forget') continue
    const id = result.checks.find(({ kind }) => kind === 'memory_has')?.target
    const text = oneLine(sent, MEMORY_TEXT_MAX)
    if (text) notes.set(id ?? text, { ...(id && { id }), text })
  }
  return [...notes.values()].slice(0, LIST_MAX)
}

/** What the pages show beside a finished ask. Facts that are learned later follow in the "learned" event. */
export const touchedBy = (entries: readonly ActionLogEntry[]): AskTouched =>
  presentFields({ links: askLinks(entries), apps: askApps(entries), memories: askMemories(entries) })
