import { scriptOf } from './script.ts'

/** Reads and writes the notes of the app Notes. Each call of a property sends it an event, so columns are read at once. */
export const NOTES_SCRIPT = scriptOf(String.raw`
const notes = Application('Notes')
const html = (said) => said.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
const linesOf = (said) => said.split('\n').map((line) => '<div>' + (html(line) || '<br>') + '</div>').join('')
/** Pictures, tables and files would be lost if a script wrote the note again, and a checklist would become a plain list. */
const OTHER_THAN_TEXT = /<(?!\/?(?:a|b|br|div|em|font|h[1-6]|i|li|ol|p|s|span|strike|strong|tt|u)\b)/i
/** Deleted notes stay in this folder for some weeks. */
const DELETED = 'Recently Deleted'
/** To read the texts of all notes takes as long as to read so many of them one by one. */
const MANY = 100

/** A note with a password has its text while the user has unlocked it. */
const isLocked = (note, text) => text === '' && note.passwordProtected()

function folderOf(note) {
  try {
    return note.container.name()
  } catch {
    // Without its folder, a note that was deleted comes along.
    return ''
  }
}

const ops = {
  /**
   * Returns the newest "max" notes. The app itself looks through the markup of all notes, which takes seconds and happens
   * again for each column of what it has found. So it is done once, and what was found is read and checked.
   */
  search({ terms, max }) {
    const all = notes.notes
    const hasWord = (word) => ({ _or: [{ name: { _contains: word } }, { body: { _contains: word } }] })
    const hasTerm = (forms) => forms.map(hasWord).reduce((one, other) => ({ _or: [one, other] }))
    const found = new Set(all.whose(terms.map(hasTerm).reduce((one, other) => ({ _and: [one, other] }))).id())
    if (found.size === 0) return []
    const read = () => ({
      ids: all.id(),
      titles: all.name(),
      dates: all.modificationDate(),
      texts: found.size > MANY ? all.plaintext() : [],
    })
    let columns = read()
    // A sync between two columns would shift the rows.
    if (all.id().join() !== columns.ids.join()) columns = read()
    const { ids, titles, dates, texts } = columns
    const newest = ids
      .map((id, at) => ({ id, title: titles[at], modified: dates[at].getTime(), known: texts[at] }))
      .filter(({ id }) => found.has(id))
      .sort((one, other) => other.modified - one.modified)
    const rows = []
    for (const { known, ...row } of newest) {
      if (rows.length >= max) break
      const note = all.byId(row.id)
      const text = known ?? note.plaintext() ?? ''
      if (!holds([row.title, text], terms)) continue
      const folder = folderOf(note)
      if (folder !== DELETED) rows.push({ ...row, folder, locked: isLocked(note, text) })
    }
    return rows
  },
  read({ id }) {
    const note = notes.notes.byId(id)
    const text = note.plaintext() ?? ''
    return { title: note.name(), text, locked: isLocked(note, text) }
  },
  create({ title, body, folder }) {
    if (folder && !notes.folders.name().includes(folder)) return { error: 'not_found', detail: folder }
    const into = folder ? notes.folders.byName(folder) : notes.defaultAccount().defaultFolder()
    into.notes.push(notes.Note({ body: linesOf(title + '\n' + body) }))
    return { folder: into.name() }
  },
  append({ id, text: added }) {
    const note = notes.notes.byId(id)
    if (note.passwordProtected()) return { error: 'failed', detail: 'that note is locked' }
    const body = note.body()
    if (OTHER_THAN_TEXT.test(body)) return { error: 'failed', detail: 'that note has a list or more than text, which would be lost' }
    note.body = body + linesOf(added)
    return { title: note.name() }
  },
}
`)
