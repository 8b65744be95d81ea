/*
 * Keeps notes in memory and edits them in a window with a list and a text field. Typed text stays
 * in the field until `save` copies it to the current note, so whatever leaves a note for another
 * first goes through `settleChanges`. Scripts read and write the same notes from outside the
 * window, which hears of it through an event. Files are only read into new notes or written as
 * copies.
 */
import { appIcon, element, icon, iconButton, oneWindow, selectableRows } from './element.ts'
import { chooseFile } from './file-dialog.ts'
import { files } from './home-files.ts'
import type { MacForApps, PracticeApp } from './practice-app.ts'

interface Note {
  id: string
  text: string
  changed: Date
}

const note = (text: string): Note => ({ id: crypto.randomUUID(), text, changed: new Date() })
/**
 * Shared by the window and the scripts and kept outside the window, so saved notes survive its
 * closing. New notes go to the front.
 */
const notes = [
  note('Shopping\nBread\nOat milk\nLemons\nTwo light bulbs\n'),
  note('Ideas for the garden\nPlant the beans behind the shed, where it is warm until evening.'),
  note('Call with Mara\nShe can take the dog during the trip to Lisbon.\nAsk about the spare key.'),
  note('Books to read\nThe long winter\nA field guide to mosses'),
]

export interface NoteShown {
  id: string
  title: string
  text: string
  modified: string
}

/**
 * Blank text has an empty first line and is therefore called “New note”.
 */
const titleOf = (text: string) => text.trim().split('\n')[0] || 'New note'

/** The notes, as other apps may read them. */
export const notesShown = (): NoteShown[] =>
  notes.map(({ id, text, changed }) => ({
    id,
    title: titleOf(text),
    text,
    modified: changed.toISOString(),
  }))

/**
 * Tells an open window that a script has changed the notes.
 */
const written = new EventTarget()

/** Adds a note, or replaces the text of one, for a script. */
export function writeNote({ id, text }: { id?: string; text: string }): void {
  const old = notes.find((each) => each.id === id)
  // Changes the note in place, so a window that has it as its current note still refers to the
  // right object. An unknown id adds a note, which gets an id of its own.
  if (old) Object.assign(old, { text, changed: new Date() })
  else notes.unshift(note(text))
  written.dispatchEvent(new Event('note'))
}

function openNotes(mac: MacForApps) {
  let current = notes[0]
  // Only the last deletion is remembered, with its place in the list.
  let deleted: { note: Note; at: number } | undefined

  const list = element('div', { role: 'grid', className: 'rows', ariaLabel: 'Notes' })
  const text = element('textarea', { ariaLabel: 'Note', spellcheck: false })
  const state = element('span', { className: 'quiet', role: 'status' })
  const saveButton = element('button', { type: 'button', className: 'primary', onclick: save }, 'Save')
  // Compares the field with the note itself, so typing a change and taking it back counts as saved
  // again.
  const unsaved = () => current !== undefined && text.value !== current.text

  function showList() {
    const focused = list.contains(document.activeElement)
    list.replaceChildren(
      ...notes.map((shown) =>
        element(
          'div',
          { role: 'row', ariaSelected: String(shown === current), tabIndex: shown === current ? 0 : -1 },
          element(
            'div',
            { role: 'gridcell' },
            element('strong', {}, titleOf(shown.text)),
            element(
              'span',
              {},
              shown.changed.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' }),
              ' ',
              shown.text.trim().split('\n')[1] ?? '',
            ),
          ),
          element(
            'div',
            { role: 'gridcell' },
            iconButton('bin', `Delete ${titleOf(shown.text)}`, () => remove(shown)),
          ),
        ),
      ),
    )
    if (focused) list.querySelector<HTMLElement>('[aria-selected="true"]')?.focus()
  }

  function showState() {
    text.disabled = !current
    saveButton.disabled = !unsaved()
    state.textContent = !current ? 'No note' : unsaved() ? 'Not saved' : 'Saved'
  }

  function edit(shown: Note | undefined) {
    current = shown
    text.value = shown?.text ?? ''
    showState()
  }

  function save() {
    // Without a change nothing is written, and the note keeps its time.
    if (!current || !unsaved()) return
    Object.assign(current, { text: text.value, changed: new Date() })
    showList()
    showState()
  }

  /** Resolves whether the note may be left. */
  async function settleChanges() {
    if (!unsaved()) return true
    const answer = await mac.alert({
      message: `Do you want to save the changes to “${titleOf(text.value)}”?`,
      detail: 'They are lost if you don’t save them.',
      buttons: ['Save', 'Don’t Save', 'Cancel'],
    })
    if (answer === 0) save()
    // Only Cancel, the button with index 2, says no. After “Don’t Save” the typed text is still in
    // the field, and the caller replaces it.
    return answer !== 2
  }

  async function go(to: Note) {
    if (to === current) return
    if (await settleChanges()) edit(to)
    // Runs after Cancel too, so the list marks the note that is still being edited.
    showList()
  }

  /** Creates a note, which holds a given text without being saved. */
  async function create(given = '') {
    if (!(await settleChanges())) return
    // The note starts empty and the given text goes only into the field. The two differ, so the
    // note shows as not saved.
    notes.unshift(note(''))
    edit(notes[0])
    text.value = given
    showState()
    showList()
    text.focus()
  }

  async function saveAs() {
    const path = current && (await chooseFile(mac, 'save', `${titleOf(text.value)}.txt`))
    if (!path) return
    // The file comes first: if writing it fails, the note isn't marked as saved either.
    files.disk.write(path, text.value)
    save()
  }

  async function openFile() {
    // Asks about unsaved changes before the dialog appears; Cancel in either one ends here.
    const path = (await settleChanges()) && (await chooseFile(mac, 'open'))
    if (!path) return
    // The note is a copy without a link to the file, so a later Save changes only the note.
    notes.unshift(note(files.disk.read(path)))
    edit(notes[0])
    showList()
  }

  function remove(removed: Note) {
    const at = notes.indexOf(removed)
    deleted = { note: removed, at }
    notes.splice(at, 1)
    // The following note has moved to the same index. If the last one was deleted, the one before
    // it is shown, and if none is left, the field is emptied and disabled. Deleting another note
    // leaves the typed text alone.
    if (removed === current) edit(notes[at] ?? notes[at - 1])
    showList()
  }

  function undoDelete() {
    if (!deleted) return
    // Puts the note back at its old index, or at the end if the list has become shorter. The
    // current note stays the same.
    notes.splice(deleted.at, 0, deleted.note)
    deleted = undefined
    showList()
  }

  written.addEventListener('note', () => {
    // Typed text that isn't saved stays in the field; otherwise the field takes over what the
    // script wrote.
    if (state.textContent !== 'Not saved') edit(current)
    showList()
  })
  selectableRows(list, (row) => {
    // The rows are drawn in the order of `notes`, so their indexes agree. A row that has just been
    // removed has the index -1 and gives no note.
    const chosen = notes[[...list.children].indexOf(row)]
    if (chosen) void go(chosen)
  })
  list.addEventListener('keydown', (event) => {
    // Keys pressed on the delete button inside a row bubble up to here as well and must not delete
    // the current note.
    const onRow = (event.target as HTMLElement).role === 'row'
    if (onRow && current && (event.key === 'Backspace' || event.key === 'Delete')) remove(current)
  })
  text.addEventListener('input', showState)

  const content = element(
    'div',
    { className: 'practice-app notes' },
    element(
      'aside',
      {},
      element(
        'header',
        {},
        element('button', { type: 'button', onclick: () => void create() }, icon('plus'), 'New note'),
      ),
      list,
    ),
    element('main', {}, element('header', {}, state, saveButton), text),
  )
  // Closing the window asks the same question as leaving a note, and Cancel keeps it open.
  const window = mac.openWindow({ title: 'Notes', width: 680, height: 440, content, mayClose: settleChanges })
  edit(current)
  showList()
  text.focus()
  return { window, create, save, saveAs, openFile, undoDelete }
}

const theNotes = oneWindow(openNotes)

export const notesApp: PracticeApp = {
  name: 'Notes',
  germanName: 'Notizen',
  bundleId: 'practice.notes',
  icon: appIcon(
    '#e6b93c',
    '<rect x="16" y="14" width="32" height="37" rx="4" fill="#fff"/><path d="M22 24h20M22 32h20M22 40h12" stroke="#c99a1c" stroke-width="3" stroke-linecap="round"/>',
  ),
  menus: (mac) => ({
    File: [
      { label: 'New Note', keys: 'cmd+n', run: () => void theNotes(mac).create() },
      { label: 'Save', keys: 'cmd+s', run: () => theNotes(mac).save() },
      { label: 'Save As…', keys: 'cmd+shift+s', run: () => void theNotes(mac).saveAs() },
      { label: 'Open…', keys: 'cmd+o', run: () => void theNotes(mac).openFile() },
    ],
    Edit: [{ label: 'Undo Delete', run: () => theNotes(mac).undoDelete() }],
  }),
  // An address with the host `new` creates a note from its `text` parameter, left unsaved for the
  // person to decide. Other hosts do nothing.
  open(mac, address) {
    const link = address ? new URL(address) : undefined
    if (!link) theNotes(mac)
    else if (link.host === 'new') void theNotes(mac).create(link.searchParams.get('text') ?? '')
  },
}
