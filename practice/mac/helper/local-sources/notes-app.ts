import type { PracticeNote } from './own-data.ts'
import type { ScriptMac } from './script-run.ts'

type Filter = { _and: Filter[] } | { _or: Filter[] } | { [property: string]: { _contains: string } }

const escaped = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
const bodyOf = ({ text, body, locked }: PracticeNote) =>
  locked
    ? ''
    : (body ??
      text
        .split('\n')
        .map((line) => `<div>${escaped(line) || '<br>'}</div>`)
        .join('\n'))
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

const properties: Record<string, (note: PracticeNote) => unknown> = {
  id: ({ id }) => id,
  name: ({ title }) => title,
  body: bodyOf,
  plaintext: ({ text, locked }) => (locked ? '' : text),
  modificationDate: ({ modified }) => new Date(modified),
  passwordProtected: ({ locked = false }) => locked,
}
const folderOf = ({ folder = 'Notes' }: PracticeNote) => folder

function fits(note: PracticeNote, filter: Filter): boolean {
  if ('_and' in filter) return (filter._and as Filter[]).every((each) => fits(note, each))
  if ('_or' in filter) return (filter._or as Filter[]).some((each) => fits(note, each))
  return Object.entries(filter as Record<string, { _contains: string }>).every(([property, { _contains }]) =>
    String(properties[property]!(note)).toLowerCase().includes(_contains.toLowerCase()),
  )
}

/** The app Notes, as scripts see it. Every call of a property sends it an Apple event. */
export function createNotesApp(mac: ScriptMac): object {
  const { rows } = mac

  /** The person allows or forbids the first one. */
  function sendEvent<Result>(answer: () => Result): Result {
    if (mac.ask('automation') === 'granted') return answer()
    throw new Error('Not authorized to send Apple events to Notes. (-1743)')
  }
  const columns = (find: () => PracticeNote[]) =>
    Object.fromEntries(
      Object.entries(properties).map(([name, read]) => [name, () => sendEvent(() => find().map(read))]),
    )
  const notes = (find: () => PracticeNote[]): object => ({
    ...columns(find),
    container: { name: () => sendEvent(() => find().map(folderOf)) },
    whose: (filter: Filter) => notes(() => find().filter((note) => fits(note, filter))),
    byId: noteWith,
  })

  function noteWith(id: string): object {
    function find(): PracticeNote {
      const note = rows.notes.find((each) => each.id === id)
      if (!note) throw new Error("Can't get object. (-1728)")
      return note
    }
    const note = Object.fromEntries(
      Object.entries(properties).map(([name, read]) => [name, () => sendEvent(() => read(find()))]),
    )
    return new Proxy(note, {
      set(_, name, html: string) {
        if (name !== 'body') throw new Error(`Can't set ${String(name)}. (-10006)`)
        sendEvent(() => mac.change(() => rows.writeNote(plainText(html), find())))
        return true
      },
    })
  }

  const folder = (name: string) => ({
    name: () => sendEvent(() => name),
    notes: {
      push: ({ body }: { body: string }) =>
        sendEvent(() =>
          mac.change(() => rows.writeNote(plainText(body), name === 'Notes' ? {} : { folder: name })),
        ),
    },
  })
  const folderNames = [...new Set(['Notes', ...rows.notes.map(folderOf)])]
  return {
    notes: notes(() => rows.notes),
    Note: (fields: object) => fields,
    folders: { name: () => sendEvent(() => folderNames), byName: folder },
    defaultAccount: () => ({ defaultFolder: () => folder('Notes') }),
  }
}
