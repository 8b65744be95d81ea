/*
 * Asks for a file path in an alert with a text field, and repeats the alert until the path is
 * usable or the person cancels. It only picks the path; reading or writing the file is left to the
 * caller.
 */
import { element } from './element.ts'
import { folderOf, nameOf } from './file-tree.ts'
import { files } from './home-files.ts'
import type { MacForApps } from './practice-app.ts'

const FORMS = {
  open: { message: 'Open', label: 'File', button: 'Open' },
  save: { message: 'Save As', label: 'Save As', button: 'Save' },
}

/**
 * A folder is refused in both forms. Beyond that, opening needs an existing file, while saving
 * needs only an existing parent folder.
 */
function problemWith(path: string, kind: keyof typeof FORMS): string | undefined {
  const found = files.disk.find(path)?.kind
  if (found === 'folder') return `“${nameOf(path)}” is a folder.`
  if (kind === 'open') return found ? undefined : `There is no file “${nameOf(path)}”.`
  return files.disk.find(folderOf(path))?.kind === 'folder'
    ? undefined
    : `There is no folder “${folderOf(path)}”.`
}

/** The Open or Save dialog, as a sheet on the app's window. Resolves with the path, or null when it is cancelled. */
export async function chooseFile(
  mac: MacForApps,
  kind: keyof typeof FORMS,
  name = '',
): Promise<string | null> {
  const { message, label, button } = FORMS[kind]
  const field = element('input', { type: 'text', ariaLabel: label, value: name, spellcheck: false })
  field.dataset.fileDialog = kind
  field.addEventListener('focus', () => field.select())
  let detail = 'Type a name in Documents, or a full path.'
  while ((await mac.alert({ message, detail, field, buttons: [button, 'Cancel'] })) === 0) {
    // `Copy.txt` becomes `Copy.txt` in Documents. An empty field gives Documents itself, which is
    // then refused as a folder.
    const path = files.resolve(field.value.trim(), `${files.home}/Documents`)
    const problem = problemWith(path, kind)
    if (problem) detail = problem
    else if (kind === 'open' || !files.disk.find(path)) return path
    else {
      // Cancel leads back to the form, whose reused field still holds the typed path.
      const question = `“${nameOf(path)}” already exists. Do you want to replace it?`
      if ((await mac.alert({ message: question, buttons: ['Cancel', 'Replace'] })) === 1) return path
    }
  }
  return null
}
