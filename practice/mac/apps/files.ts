/*
 * Shows the home folder's files in a window with places, a table and buttons, and shows a single
 * file's text in a window of its own. The file window's state is a folder, a selected name and the
 * last listing. Commands change the disk or that state and then call `show`, which rebuilds the
 * rows, title and tools from them. A watch on the folder leads to the same redraw when something
 * else changes the files, and a failed change ends in an alert.
 */
import type { Entry } from './disk.ts'
import { appIcon, element, type IconName, icon, iconButton, oneWindow, selectableRows } from './element.ts'
import { folderOf, nameOf } from './file-tree.ts'
import { files, watchFolder } from './home-files.ts'
import type { MacForApps, PracticeApp } from './practice-app.ts'

const places: { label: string; path: string; icon: IconName }[] = [
  { label: 'Home', path: files.home, icon: 'home' },
  { label: 'Desktop', path: `${files.home}/Desktop`, icon: 'desk' },
  { label: 'Documents', path: `${files.home}/Documents`, icon: 'file' },
  { label: 'Downloads', path: `${files.home}/Downloads`, icon: 'down' },
  { label: 'Bin', path: files.bin, icon: 'bin' },
]
/**
 * A place goes by its label, so the bin is titled “Bin” and not “.Trash”.
 */
const titleOf = (path: string) => places.find((place) => place.path === path)?.label ?? nameOf(path)

function openFiles(mac: MacForApps) {
  let folder = files.home
  /** The name of the selected entry. */
  let selected: string | undefined
  // The running watch with its folder, so that `show` replaces it only when the folder differs.
  let watched: { folder: string; stop(): void } | undefined
  /** The listing that the rows show. */
  let listing = ''

  const sidebar = element('nav', { className: 'rows', ariaLabel: 'Places' })
  const rows = element('tbody')
  const table = element(
    'table',
    { role: 'grid', ariaLabel: 'Files' },
    element(
      'thead',
      {},
      element(
        'tr',
        {},
        ...['Name', 'Size', 'Changed'].map((title) => element('th', { scope: 'col' }, title)),
      ),
    ),
    rows,
  )
  const title = element('h1')
  const empty = element('p', { className: 'quiet empty' }, 'This folder is empty.')
  const back = iconButton('back', 'Enclosing folder', () => go(folderOf(folder)))
  const tools = element('div', { className: 'tools' })

  const pathOf = (name: string) => `${folder}/${name}`

  /** Runs a file operation and shows an alert when it fails. */
  function change(what: () => void) {
    // The file calls are synchronous, so their errors land in this catch. A failed operation skips
    // `show` and leaves the rows as they are.
    try {
      what()
      show()
    } catch (error) {
      const { message } = error as Error
      void mac.alert({
        message: message === 'File exists' ? 'This name is taken.' : 'This can’t be done.',
        detail: message === 'File exists' ? 'Choose another one.' : `${message}.`,
        buttons: ['OK'],
      })
    }
  }

  function go(to: string) {
    folder = to
    // The selection is a bare name, which could match an unrelated entry in the new folder.
    selected = undefined
    show()
  }

  function open(name: string) {
    if (files.get(pathOf(name)).kind === 'folder') go(pathOf(name))
    else showText(mac, pathOf(name))
  }

  // Once a row is selected, it is the only tab stop among the rows; without a selection, each row
  // is one.
  function row(entry: Entry) {
    const { name } = entry
    return element(
      'tr',
      {
        role: 'row',
        ariaSelected: String(name === selected),
        tabIndex: name === selected || !selected ? 0 : -1,
        ondblclick: () => open(name),
      },
      element(
        'td',
        {},
        icon(entry.kind === 'folder' ? 'folder' : 'file'),
        element('span', { className: 'name' }, name),
      ),
      element('td', {}, entry.kind === 'folder' ? '–' : `${entry.size} bytes`),
      element(
        'td',
        {},
        new Date(entry.changedAt).toLocaleString([], {
          month: 'short',
          day: 'numeric',
          hour: '2-digit',
          minute: '2-digit',
        }),
      ),
    )
  }

  // A folder that is gone gives a value unlike any listing, so `showChanges` calls `show`, which
  // falls back to the home folder.
  const listingNow = () => JSON.stringify(files.disk.find(folder) && files.disk.list(folder))

  /** Redraws only for a real change, and not during a rename, whose field a redraw would remove. */
  function showChanges() {
    // A closed window has no hook here to end its watch, so the first change after the content has
    // left the page does it.
    if (!content.isConnected) watched?.stop()
    else if (!rows.querySelector('input') && listingNow() !== listing) show()
  }

  function show() {
    if (!files.disk.find(folder)) folder = files.home
    if (watched?.folder !== folder) {
      watched?.stop()
      // The listener is also called when the watch has begun, which catches changes made between
      // this drawing and that moment.
      watched = { folder, stop: watchFolder(folder, showChanges) }
    }
    // Taken before the rows read the folder themselves. A change between the two reads leaves this
    // text outdated, so the next check redraws instead of missing it.
    listing = listingNow()
    const entries = files.disk.list(folder).filter(({ name }) => !name.startsWith('.'))
    if (!entries.some(({ name }) => name === selected)) selected = undefined
    // Replacing the rows takes a focused one off the page, so the focus is noted first and then
    // given to the new selected row.
    const focused = rows.contains(document.activeElement)
    rows.replaceChildren(...entries.sort((a, b) => a.name.localeCompare(b.name)).map(row))
    if (focused) rows.querySelector<HTMLElement>('[aria-selected="true"]')?.focus()
    empty.hidden = entries.length > 0
    title.textContent = titleOf(folder)
    window.setTitle(titleOf(folder))
    back.disabled = folder === files.home || folder === files.bin
    sidebar.replaceChildren(
      ...places.map((place) =>
        element(
          'button',
          {
            type: 'button',
            className: 'entry',
            ariaCurrent: place.path === folder ? 'page' : null,
            onclick: () => go(place.path),
          },
          icon(place.icon),
          place.label,
        ),
      ),
    )
    showTools()
  }

  function showTools() {
    const button = (label: string, needsSelection: boolean, onclick: () => void) =>
      element('button', { type: 'button', disabled: needsSelection && !selected, onclick }, label)
    tools.replaceChildren(
      ...(folder === files.bin
        ? [button('Put Back', true, putBack), button('Empty Bin', false, () => void emptyBin())]
        : [
            button('New Folder', false, makeFolder),
            button('Rename', true, rename),
            button('Move to Bin', true, moveToBin),
          ]),
    )
  }

  function makeFolder() {
    // If “New Folder” is taken, this gives “New Folder 2”, then “New Folder 3”.
    const path = files.freeName(pathOf('New Folder'))
    change(() => files.disk.makeFolder(path))
    // `rename` looks for the selected row in the table, so the new name must be selected and drawn
    // before it runs.
    selected = nameOf(path)
    show()
    rename()
  }

  function rename() {
    const name = selected
    const label = rows.querySelector('[aria-selected="true"] .name')
    if (!name || !label) return
    const field = element('input', { value: name, ariaLabel: `New name for ${name}`, autocomplete: 'off' })
    let done = false
    const finish = (to: string) => {
      // The redraw removes the focused field, which can fire its blur event and call this again.
      // Only the first call counts.
      if (done) return
      done = true
      if (to && to !== name) {
        change(() => {
          // A slash would move the entry to another folder, and a leading dot would hide it from
          // the rows. The error becomes the detail of the alert in `change`.
          if (to.includes('/') || to.startsWith('.')) throw new Error(`“${to}” is no name for a file`)
          files.disk.move(pathOf(name), pathOf(to))
          // Set before `change` redraws; otherwise `show` would find the old name gone and clear
          // the selection.
          selected = to
        })
      }
      // Needed after Escape, an unchanged name or a failure, where `change` has not redrawn and
      // the field is still in the row.
      show()
      rows.querySelector<HTMLElement>('[aria-selected="true"]')?.focus()
    }
    field.addEventListener('blur', () => finish(field.value.trim()))
    field.addEventListener('keydown', (event) => {
      // The rows' own key listener would otherwise act on keys typed in the field, and Enter would
      // start another rename.
      event.stopPropagation()
      if (event.key !== 'Enter' && event.key !== 'Escape') return
      // Otherwise the key would also press the button of the alert about a duplicate name.
      event.preventDefault()
      finish(event.key === 'Enter' ? field.value.trim() : name)
    })
    label.replaceChildren(field)
    field.focus()
    // Selects the name without its ending: in `report.txt` the last dot is at 6, so `report` is
    // selected. A name without a dot is selected whole.
    field.setSelectionRange(0, name.lastIndexOf('.') > 0 ? name.lastIndexOf('.') : name.length)
  }

  function moveToBin() {
    const name = selected
    if (name) change(() => files.moveToBin(pathOf(name)))
  }

  // An entry whose origin isn't remembered goes to the home folder. If the old path is taken by
  // now, a number is added to the name.
  function putBack() {
    const name = selected
    if (name) change(() => files.putBack(pathOf(name)))
  }

  async function emptyBin() {
    const answer = await mac.alert({
      message: 'Do you want to delete everything in the Bin?',
      detail: 'You can’t undo this.',
      buttons: ['Empty Bin', 'Cancel'],
    })
    if (answer === 0) change(() => files.emptyBin())
  }

  selectableRows(table, (chosen) => {
    // Redraws only the tools, whose buttons depend on the selection. The rows stay the same
    // elements, so the second click of a double click still meets its row.
    selected = chosen.querySelector('.name')?.textContent ?? undefined
    showTools()
  })
  rows.addEventListener('keydown', (event) => {
    if (!selected) return
    if (event.key === 'Enter') rename()
    else if (event.key === 'Backspace' && event.metaKey) moveToBin()
    else if (event.key === 'ArrowDown' && event.metaKey) open(selected)
  })

  const content = element(
    'div',
    { className: 'practice-app files' },
    element('aside', {}, sidebar),
    element(
      'main',
      {},
      element('header', {}, back, title, tools),
      element('div', { className: 'list' }, table, empty),
    ),
  )
  const window = mac.openWindow({ title: titleOf(folder), width: 720, height: 440, content })
  // Comes after `openWindow`, because `show` sets the title through `window`.
  show()
  return { window, go, makeFolder }
}

/** Shows a file's text read-only. */
function showText(mac: MacForApps, path: string) {
  // The text is read before the window opens, so a failed read opens none.
  const text = /\.pdf$/i.test(path) ? files.disk.readPdf(path) : files.disk.read(path)
  mac.openWindow({
    title: nameOf(path),
    width: 460,
    height: 360,
    content: element(
      'div',
      { className: 'practice-app reader' },
      element('pre', { tabIndex: 0, role: 'document', ariaLabel: nameOf(path) }, text),
    ),
  })
}

const theFiles = oneWindow(openFiles)

export const filesApp: PracticeApp = {
  name: 'Files',
  bundleId: 'practice.files',
  icon: appIcon(
    '#3f83c9',
    '<path d="M13 20a3 3 0 0 1 3-3h10l5 5h17a3 3 0 0 1 3 3v19a3 3 0 0 1-3 3H16a3 3 0 0 1-3-3z" fill="#fff"/><path d="M13 29h38" stroke="#3f83c9" stroke-width="2.5"/>',
  ),
  menus: (mac) => ({
    File: [{ label: 'New Folder', keys: 'cmd+shift+n', run: () => theFiles(mac).makeFolder() }],
    Go: places.map(({ label, path }) => ({ label, run: () => theFiles(mac).go(path) })),
  }),
  /** Shows a folder in the file window, a file in a window of its own. */
  open(mac, address) {
    // Without an address only the file window is opened, in whatever folder it has. A path that
    // doesn't exist makes `files.get` throw before any window is opened.
    const path = address && files.pathAt(address)
    if (path && files.get(path).kind === 'file') showText(mac, path)
    else {
      const open = theFiles(mac)
      if (path) open.go(path)
    }
  },
}
