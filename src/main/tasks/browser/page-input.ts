import type { Page } from 'playwright-core'
import type { JsonObject } from '../../../shared/util/json.ts'
import { VIEWPORT } from '../../browsers/own-browser/launch-chromium.ts'
import type { TaskPage } from './task-pages.ts'

const TEXT_MAX = 16_000
const KEY_MAX = 59
const SCROLL_MAX = 2000

const isWithin = (value: unknown, size: number): value is number =>
  typeof value === 'number' && value >= 0 && value < size

/** Resolves to undefined once the page shows a dialog, because it does nothing else until that is answered. */
export async function unlessDialog<Result>(
  { page, dialog }: TaskPage,
  run: () => Promise<Result>,
): Promise<Result | undefined> {
  if (dialog) return undefined
  const { promise, resolve } = Promise.withResolvers<undefined>()
  const stop = () => resolve(undefined)
  page.once('dialog', stop)
  const running = run()
  running.catch(() => {})
  try {
    return await Promise.race([running, promise])
  } finally {
    page.off('dialog', stop)
  }
}

/** Answers the dialog that the page waits with. Without `accept` it only tells what the dialog says. */
export async function answerDialog(entry: TaskPage, { accept, text }: JsonObject): Promise<string> {
  const { dialog } = entry
  if (!dialog) return 'No pending dialog.'
  if (typeof accept !== 'boolean') return JSON.stringify({ type: dialog.type(), message: dialog.message() })
  delete entry.dialog
  await (accept ? dialog.accept(typeof text === 'string' ? text : '') : dialog.dismiss())
  return 'Dialog handled.'
}

async function send(page: Page, { action, x, y, text, key }: JsonObject): Promise<void> {
  if (action === 'click') {
    if (!isWithin(x, VIEWPORT.width) || !isWithin(y, VIEWPORT.height))
      throw new Error('Point is outside browser viewport.')
    return page.mouse.click(x, y)
  }
  if (action === 'type' && typeof text === 'string' && text.length <= TEXT_MAX)
    return page.keyboard.insertText(text)
  if (action === 'key' && typeof key === 'string' && key !== '' && key.length <= KEY_MAX)
    return page.keyboard.press(key)
  if (action === 'scroll' && typeof y === 'number' && Number.isFinite(y))
    return page.mouse.wheel(0, Math.max(-SCROLL_MAX, Math.min(SCROLL_MAX, y)))
  throw new Error('Invalid browser input.')
}

/** One act of the pointer or the keyboard on the page, without an element: the user's from the task's card, or the worker's. */
export async function sendPageInput(entry: TaskPage, input: JsonObject): Promise<void> {
  if (input.action === 'dialog') await answerDialog(entry, input)
  else await send(entry.page, input)
}
