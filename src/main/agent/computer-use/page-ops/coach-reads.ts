/*
 * Reads accessibility elements for the coach: `verifyTarget` tests one point, and `axDigest` lists
 * the rows of the front window. The check answers with `ok: true` even when it finds nothing, and
 * its `confirmed` and `reason` carry the verdict. The digest answers with `ok: false` when it
 * declines, fails or has no rows. It also leaves its rows in the run's memory for the actions that
 * follow.
 */
import { centreOf, validFrame } from '../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { TargetCheck } from '../../../../shared/ipc/computer-acts.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { place } from '../../../desktop/helper/ax-operations.ts'
import { parsePointHit } from '../../../desktop/perception/elements/point-hit.ts'
import { axControlAllowed } from '../../../storage/privacy-gate.ts'
import type { Desktop } from '../executor/deps.ts'
import { filterElementsToActiveDisplay } from '../executor/observation/capture-stage.ts'
import type { RunState } from '../focus/run-state.ts'

const HIT_TIMEOUT_MS = 1200
/** So that what the learner types at the end of a long document is in it too. */
const DOCUMENT_TEXT_MAX = 20_000
/**
 * Roles that hold or separate other elements. A hit on one of them confirms a target only if its
 * label matches.
 */
const DECORATIVE_ROLES = ['AXUnknown', 'AXGroup', 'AXSplitter', 'AXLayoutArea']

const unconfirmed = (reason: string): TargetCheck => ({ ok: true, confirmed: false, reason })

/** Whether an element sits at the centre of the rectangle that the coach is about to ring. */
export async function verifyTarget(
  { platform, helper }: Pick<Desktop, 'platform' | 'helper'>,
  rect: unknown,
  expectLabel: unknown,
): Promise<TargetCheck> {
  if (platform.os.name === 'linux') return unconfirmed('not-darwin')
  if (!axControlAllowed()) return unconfirmed('ax-off')
  const frame = validFrame(rect)
  if (!frame) return unconfirmed('bad-rect')
  // A helper that fails or runs out of time counts as empty output, which the next check turns
  // into the reason "error".
  const { stdout } = await helper
    .runHelper(['hittest', ...place(centreOf(frame))], { timeout: HIT_TIMEOUT_MS, allowed: axControlAllowed })
    .catch(() => ({ stdout: '' }))
  // Tells a broken reply from an empty spot: `{}` gives "error", while `{ ok: false }` goes on and
  // gives "nothing-at-point".
  if (typeof asObject(parseJson(stdout))?.ok !== 'boolean') return unconfirmed('error')
  const hit = parsePointHit(stdout)
  if (!hit?.role) return unconfirmed('nothing-at-point')

  const found = { hitRole: hit.role, hitLabel: hit.label }
  const [wanted, label] = [trimmedText(expectLabel).toLowerCase(), hit.label.toLowerCase()]
  // Either label may contain the other: "save" matches "Save As…", and "save button" matches
  // "Save". Both must be non-empty, because every string contains the empty one and an unlabelled
  // element would match any target.
  const matches = wanted !== '' && label !== '' && (wanted.includes(label) || label.includes(wanted))
  // The label is judged before the role. For the wanted "save", an AXGroup labelled "Save As…" is
  // confirmed, while one without a label gives "decorative:AXGroup". What was hit is still
  // reported.
  if (!matches && DECORATIVE_ROLES.includes(hit.role))
    return { ...unconfirmed(`decorative:${hit.role}`), ...found }
  // A mismatch does not fail an ordinary element: an AXButton labelled "Open" is confirmed for
  // "save" as "element-present". A caller that needs the label to agree must read the reason.
  const reason = matches ? 'label-match' : 'element-present'
  return { ok: true, confirmed: true, reason, ...found, ...presentFields({ hitRect: validFrame(hit.frame) }) }
}

/** The rows of the user's front window on the active display. Actions address them by index afterwards. */
export async function axDigest(
  { platform, apps, accessibility, perception, browsers }: Desktop,
  run: RunState,
): Promise<{ ok: boolean; elements: GuideElement[]; source?: string }> {
  const declined = (line: string) => {
    console.log(line)
    return { ok: false, elements: [] }
  }
  try {
    let front = await run.readFront()
    if (run.isJarn(front)) {
      if (platform.os.name === 'win32') {
        return declined(
          '[jarn-ax] a Jarn window holds focus and is foreground — declining the digest rather than walking our own UI (vision fallback)',
        )
      }
      // Outside Windows, the digest can pass over Jarn's own window and take the user's app behind
      // it. `front` is replaced, so that the element and browser reads below name the same app.
      const user = await apps.resolveUserFrontmostApp()
      if (!user) return declined('[jarn-ax] Jarn is frontmost and no user app is on screen — declining')
      console.log(`[jarn-ax] Jarn is frontmost — attributing the digest to "${user.name}"`)
      front = user
    }
    const [window, dump] = await Promise.all([
      accessibility.frontWindowRect(),
      accessibility.elementsAtDetailed({ frontApp: front.name, textMax: DOCUMENT_TEXT_MAX }),
    ])
    const { display, source } = perception.capture.resolveActiveDisplay(window, dump.elements)
    const onDisplay = filterElementsToActiveDisplay(dump.elements, display.bounds)
    const { elements, domCount } = await browsers.withBrowserDom(onDisplay, front.name, display)
    // The rows are recorded only after the display filter and the browser's elements have settled
    // the list. Its order must equal that of the returned rows, or an index would address another
    // element.
    run.memory.recordDigest(elements)
    console.log(
      `[jarn-desktop] axDigest → ${elements.length} elements (${domCount} DOM, display ${display.id}, ${source})`,
    )
    return { ok: elements.length > 0, elements, source }
  } catch (error) {
    return declined(`[jarn-desktop] axDigest FAILED: ${messageOf(error)}`)
  }
}
