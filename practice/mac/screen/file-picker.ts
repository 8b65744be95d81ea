/*
 * Stands in for a file dialog with an alert that has a text field.
 */
import type { FileRequest } from '../../../src/platform/file-picker.ts'
import { element } from '../apps/element.ts'
import { showAlert } from './alerts.ts'
import { levels } from './desk.ts'

/** Asks for files by their paths. */
export async function pickFiles(
  screen: HTMLElement,
  { title, buttonLabel, folder }: FileRequest,
): Promise<string[]> {
  const field = element('input', { type: 'text', ariaLabel: 'Paths' })
  const text = {
    message: title,
    detail: folder ? 'Type the full path of a folder.' : 'Type the full paths, separated by semicolons.',
    buttons: [buttonLabel, 'Cancel'],
    owner: 'Jarn',
    field,
  }
  if ((await showAlert(screen, text, levels.alert)) !== 0) return []
  // Blank pieces become empty arrays, which flatMap drops: “/a; ;/b ” gives “/a” and “/b”. Paths
  // aren't checked for existence.
  return field.value.split(';').flatMap((path) => path.trim() || [])
}
