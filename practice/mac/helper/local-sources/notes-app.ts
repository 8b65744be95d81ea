/*
 * Answers a script as the app Notes would, over the notes in `mac.rows`. One table of properties
 * serves the columns of all notes, the reading of a single note and the filters. Each event adds
 * to a running time and fails once the script's limit is passed, so many small reads cost more
 * than a few whole columns. Writes turn HTML into plain text and go through `mac.change` to
 * `rows.writeNote`.
 */
import type { PracticeNote } from './own-data.ts'
import type { ScriptMac } from './script-run.ts'

/**
 * Groups may be nested in groups; at the bottom, a property has to contain a text.
 */
type Filter = { _and: Filter[] } | { _or: Filter[] } | { [property: string]: { _contains: string } }

/**
 * The ampersand comes first, or it would escape those of the other two again.
 */
const escaped = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
const isHidden = ({ locked = false, isOpen = false }: PracticeNote) => locked && !isOpen
/**
 * A hidden note reads as empty. Otherwise a stored body wins, and without one each line of the
 * text becomes a div, an empty line one with a br.
 */
const bodyOf = (note: PracticeNote) => {
  const { text, body } = note
  return isHidden(note)
    ? ''
    : (body ??
        text
          .split('\n')
          .map((line) => `<div>${escaped(line) || '<br>'}</div>`)
          .join('\n'))
}
/**
 * The order matters. Tags are removed before the entities are decoded, so an escaped "<b>"
 * survives as text, and the ampersand is decoded last, so "&amp;lt;" ends as "&lt;". Runs of line
 * breaks shrink to one, so empty lines between paragraphs are lost.
 */
const plainText = (html: string) =>
  html
    .replaceAll('\n', '')
    .replace(/<br>|<\/div>/g, '\n')
    .replace(/<[^>]*>/g, '')
    .replace(/\n+/g, '\n')
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replaceAll('&amp;', '&')
    .trim()

/**
 * The names are those that scripts use, and filters can test just these.
 */
const properties: Record<string, (note: PracticeNote) => unknown> = {
  id: ({ id }) => id,
  name: ({ title }) => title,
  body: bodyOf,
  plaintext: (note) => (isHidden(note) ? '' : note.text),
  modificationDate: ({ modified }) => new Date(modified),
  passwordProtected: ({ locked = false }) => locked,
}
const folderOf = ({ folder = 'Notes' }: PracticeNote) => folder

/**
 * Capitals don't matter. An empty `_and` fits every note and an empty `_or` none. A hidden note
 * can't be found by its text, since that reads as empty here too.
 */
function fits(note: PracticeNote, filter: Filter): boolean {
  if ('_and' in filter) return (filter._and as Filter[]).every((each) => fits(note, each))
  if ('_or' in filter) return (filter._or as Filter[]).some((each) => fits(note, each))
  return Object.entries(filter as Record<string, { _contains: string }>).every(([property, { _contains }]) =>
    String(properties[property]!(note)).toLowerCase().includes(_contains.toLowerCase()),
  )
}

/** How long an event takes, and each text that it reads. */
const [EVENT_MS, TEXT_MS] = [50, 10]
/** After this time, Jarn ends its script. */
const SCRIPT_MS = 15_000

/** The app Notes, as scripts see it. Every call of a property sends it an Apple event. */
export function createNotesApp(mac: ScriptMac): object {
  const { rows } = mac
  // Counts for the whole life of this app object and is never reset.
  let spentMs = 0

  /** The person allows or forbids the first one. */
  function sendEvent<Result>(answer: () => Result, readTexts = 0): Result {
    // With 300 notes, a column of a filtered list costs 50 + 300 × 10 = 3050 ms, so four of them
    // fit into the limit and the fifth fails.
    spentMs += EVENT_MS + readTexts * TEXT_MS
    // Comes before the answer, so a write that runs out of time changes nothing.
    if (spentMs > SCRIPT_MS) throw new Error('timed out')
    if (mac.ask('automation') === 'granted') return answer()
    throw new Error('Not authorized to send Apple events to Notes. (-1743)')
  }
  /** A filter looks through all texts again for each column. */
  const columns = (find: () => PracticeNote[], isFiltered: boolean) =>
    Object.fromEntries(
      Object.entries(properties).map(([name, read]) => [
        name,
        () => sendEvent(() => find().map(read), isFiltered || name === 'plaintext' ? rows.notes.length : 0),
      ]),
    )
  // `find` runs anew at each read, so a list held by the script shows later changes. `byId` looks
  // through all notes, even on a filtered list.
  const notes = (find: () => PracticeNote[], isFiltered = false): object => ({
    ...columns(find, isFiltered),
    whose: (filter: Filter) => notes(() => find().filter((note) => fits(note, filter)), true),
    byId: noteWith,
  })

  // Making the reference sends no event and doesn't check the id. An unknown id fails only when a
  // property is read or the body is set.
  function noteWith(id: string): object {
    function find(): PracticeNote {
      const note = rows.notes.find((each) => each.id === id)
      if (!note) throw new Error("Can't get object. (-1728)")
      return note
    }
    const own = Object.fromEntries(
      Object.entries(properties).map(([name, read]) => [name, () => sendEvent(() => read(find()))]),
    )
    const note = { ...own, container: { name: () => sendEvent(() => folderOf(find())) } }
    return new Proxy(note, {
      set(_, name, html: string) {
        // The body is the one property that can be set.
        if (name !== 'body') throw new Error(`Can't set ${String(name)}. (-10006)`)
        sendEvent(() => mac.change(() => rows.writeNote(plainText(html), find())))
        return true
      },
    })
  }

  const folder = (name: string) => ({
    name: () => sendEvent(() => name),
    notes: {
      // A note for "Notes" is written without a folder, which `folderOf` reads as "Notes" again.
      push: ({ body }: { body: string }) =>
        sendEvent(() =>
          mac.change(() => rows.writeNote(plainText(body), name === 'Notes' ? {} : { folder: name })),
        ),
    },
  })
  // Collected once, when the app object is made, so a folder that first appears through a later
  // `push` isn't listed. "Notes" is there even without any notes.
  const folderNames = [...new Set(['Notes', ...rows.notes.map(folderOf)])]
  return {
    notes: notes(() => rows.notes),
    // Hands the fields back as they are, so `push` finds the `body` in them.
    Note: (fields: object) => fields,
    folders: { name: () => sendEvent(() => folderNames), byName: folder },
    defaultAccount: () => ({ defaultFolder: () => folder('Notes') }),
  }
}
