import { POLL_MS } from '../read-back.ts'
import { halted, type KeysRun, type OpOutcome } from '../run.ts'

const CLOSE_WAIT_MS = 1500
/** Beside "Cancel", in the question that an app asks before it closes a window. */
const CLOSES_ANYWAY = /^(?:don['’]t save|discard(?: changes)?|delete|leave)$/i

async function closeQuestion({ deps }: KeysRun): Promise<OpOutcome | undefined> {
  const labels = ((await deps.desktop.elements()) ?? []).map(({ label }) => label.trim())
  const anyway = labels.find((label) => CLOSES_ANYWAY.test(label))
  if (!anyway || !labels.some((label) => /^cancel$/i.test(label))) return undefined
  return halted(
    'asks_to_close',
    `the window is still open: the app asks first, with the buttons "Cancel" and "${anyway}"`,
  )
}

/** Presses a chord that closes a window, and reports what has closed. */
export async function closeWindow(run: KeysRun, press: () => Promise<OpOutcome>): Promise<OpOutcome> {
  const { deps, options } = run
  const { desktop } = deps
  const [old, oldTitle] = await Promise.all([desktop.frontWindowId(), desktop.title()])
  const sent = await press()
  if (!old || sent.halt) return sent
  for (const deadline = deps.now() + CLOSE_WAIT_MS; ; await deps.sleep(POLL_MS, options.signal)) {
    const [isShown, window, title] = await Promise.all([
      desktop.isWindowShown(old),
      desktop.frontWindowId(),
      desktop.title(),
    ])
    // While the app asks whether to save, the window stays.
    if (isShown === false) return { ...sent, expect: { pass: true, observed: 'the window has closed' } }
    if (window?.id === old.id && title && oldTitle && title !== oldTitle)
      return { ...sent, expect: { pass: true, observed: `the window now shows "${title}"` } }
    if (deps.now() >= deadline || options.signal.aborted)
      return (isShown && window?.pid === old.pid && (await closeQuestion(run))) || sent
  }
}
