import { scriptOf } from './script.ts'

/** Reads and writes the notes of the app Notes. Each call of a property sends it an event, so columns are read at once. */
export const NOTES_SCRIPT = scriptOf(String.raw`
const notes = Application('Notes')
const html = (said) => said.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
const linesOf = (said) => said.split('\n').map((line) => '<div>' + (html(line) || '<br>') + '</div>').join('')
/** Pictures, tables and files would be lost if a script wrote the note again. */
const OTHER_THAN_TEXT = /<(?!\/?(?:a|b|br|div|em|font|h[1-6]|i|li|ol|p|s|span|strike|strong|tt|u|ul)\b)/i
/** Deleted notes stay in this folder for some weeks. */
const DELETED = 'Recently Deleted'

function foldersOf(found) {
  try {
    return found.container.name()
  } catch {
    // Without the folders, the notes that were deleted come along.
    return []
  }
}

const ops = {
  /** The app itself looks through the markup, so what it finds is read and checked. */
  search({ terms }) {
    const hasWord = (word) => ({ _or: [{ name: { _contains: word } }, { body: { _contains: word } }] })
    const hasTerm = (forms) => forms.map(hasWord).reduce((one, other) => ({ _or: [one, other] }))
    const found = notes.notes.whose(terms.map(hasTerm).reduce((one, other) => ({ _and: [one, other] })))
    const read = () => ({
      ids: found.id(),
      titles: found.name(),
      texts: found.plaintext(),
      dates: found.modificationDate(),
      locks: found.passwordProtected(),
      folders: foldersOf(found),
    })
    let rows = read()
    // A sync between two columns would shift the rows.
    if (found.id().join() !== rows.ids.join()) rows = read()
    const { ids, titles, texts, dates, locks, folders } = rows
    return ids
      .map((id, at) => ({
        id,
        title: titles[at],
        modified: dates[at].getTime(),
        locked: locks[at],
        folder: folders[at],
        isAbout: holds([titles[at], texts[at] ?? ''], terms),
      }))
      .filter(({ folder, isAbout }) => isAbout && folder !== DELETED)
  },
  read({ id }) {
    const note = notes.notes.byId(id)
    return { title: note.name(), text: note.plaintext() ?? '', locked: note.passwordProtected() }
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
    if (OTHER_THAN_TEXT.test(body)) return { error: 'failed', detail: 'that note has more than text, which would be lost' }
    note.body = body + linesOf(added)
    return { title: note.name() }
  },
}
`)
