import type { Page } from '../../../../platform/pages.ts'

export const DRY_ASK_MAX = 500
/** Longer than the backend call's own deadline, so that the page's report of a timeout arrives first. */
const DRY_RUN_TIMEOUT_MS = 90_000

const PAGE_FUNCTIONS = { 'click-dry': '__jarnClickDry', 'answer-dry': '__jarnAnswerDry' }

/** Calls a dry run in the character page. Rejects when the page's function throws or takes too long. */
export async function callDryRun(
  page: Pick<Page, 'run'>,
  name: keyof typeof PAGE_FUNCTIONS,
  input: object,
): Promise<unknown> {
  const run = `window.${PAGE_FUNCTIONS[name]}`
  const missing = { ok: false, error: `${name} not installed in this renderer` }
  const script = `typeof ${run} === 'function' ? ${run}(${JSON.stringify(input)}) : ${JSON.stringify(missing)}`
  const late = Promise.withResolvers<never>()
  const timer = setTimeout(
    () => late.reject(new Error(`${name} timed out after ${DRY_RUN_TIMEOUT_MS}ms`)),
    DRY_RUN_TIMEOUT_MS,
  )
  try {
    return await Promise.race([page.run(script), late.promise])
  } finally {
    clearTimeout(timer)
  }
}
