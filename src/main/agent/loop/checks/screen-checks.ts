/*
 * Compares what the probe sees on screen with what a check expects: the app in front, an address,
 * a window or a text. A null from the probe becomes an unread result. False is kept for cases
 * where enough was seen to rule the expectation out, which matters most for text, as much of it
 * can be out of sight.
 */
import type { CheckSpec } from '../../../../shared/loop/plan/wire-plan.ts'
import { SITUATION_ID } from '../../../../shared/loop/situation.ts'
import type { StepCheck } from '../../../../shared/loop/steps.ts'
import { REDACTED } from '../../../../shared/redaction/redact.ts'
import { namesSameApp } from '../../names/similarity.ts'
import { urlKey } from '../../names/url-key.ts'
import type { ToolReceipt } from '../tool-contract.ts'
import { firefoxFallback } from './firefox-title.ts'
import type { TargetProbe } from './probe/target-probe.ts'
import { type CheckReading, holds, UNREAD } from './reading.ts'

/**
 * A target is either a handle or an app name. For a handle the probe settles the identity, and a
 * value then still has to occur in the front title. For a name both app and title are compared.
 */
export async function frontIs({ target, value }: CheckSpec, probe: TargetProbe): Promise<CheckReading> {
  const isHandle = SITUATION_ID.test(target)
  if (isHandle) {
    const inFront = await probe.isFront(target)
    if (inFront === null) return UNREAD
    if (!inFront) return { pass: false, observed: 'not_front' }
    if (!value) return { pass: true, observed: 'front' }
  }
  const front = await probe.front()
  if (!front) return UNREAD
  return {
    pass: (isHandle || namesSameApp(front.app, target)) && holds(front.title, value),
    observed: front.app,
  }
}

/** The probe masks path segments that look secret; a masked segment can stand for any segment. */
function isAtOrBelow(seenPath: string, expectedPath: string): boolean {
  // Whole segments are compared at their own positions: an expected "docs" accepts "docs/x" but
  // not "docs2". An expected path longer than the seen one fails, because the missing segment
  // equals nothing.
  const seen = seenPath.split('/')
  return expectedPath
    .split('/')
    .every((segment, index) => seen[index] === segment || seen[index] === REDACTED)
}

export async function urlIs(
  { target, value }: CheckSpec,
  probe: TargetProbe,
  receipt?: ToolReceipt,
  owner: StepCheck['owner'] = 'plan',
): Promise<CheckReading> {
  const onFront = !target || target === 'front'
  // A named tab is judged by its own address. When it has none, the front is read for the
  // fallback, but the front's address is not taken for the tab's.
  const tabUrl = onFront ? undefined : (await probe.tabs())?.find(({ id }) => id === target)?.url
  const front = tabUrl ? null : await probe.front()
  const seenUrl = onFront ? front?.url : tabUrl
  if (!seenUrl) return firefoxFallback(value, front, receipt, owner)
  const seen = urlKey(seenUrl)
  if (!seen) return UNREAD
  // An expected address that yields no key has no host to match, so the check fails instead of
  // throwing.
  const expected = urlKey(value)
  return {
    pass: expected?.host === seen.host && isAtOrBelow(seen.path, expected.path),
    observed: seen.host + seen.path,
  }
}

export async function windowExists({ target, value }: CheckSpec, probe: TargetProbe): Promise<CheckReading> {
  const windows = await probe.windows()
  if (!windows) return UNREAD
  const found = windows.find(
    ({ id, app, title }) => (id === target || namesSameApp(app, target)) && holds(title, value),
  )
  return { pass: !!found, observed: found?.id ?? 'no_window' }
}

/** A window may show only a part of a longer text. */
const SHOWN_WHOLE_MAX = 200

/**
 * The sources are asked in turn, and a hit in an earlier one spares the later readings. Absence
 * needs stronger evidence than presence.
 */
export async function textVisible({ target, value }: CheckSpec, probe: TargetProbe): Promise<CheckReading> {
  if (!value.trim()) return UNREAD
  const text = await probe.text(target)
  // Text that was just typed is often only in the focused field.
  if (holds(text ?? '', value) || holds((await probe.fieldText?.(target)) ?? '', value))
    return { pass: true, observed: 'found' }
  const page = await probe.pageText?.(target)
  if (page && holds(page.text, value)) return { pass: true, observed: 'found' }
  // The missing text may be in the part of the page that was not read.
  if (page && !page.whole) return UNREAD
  // A failure needs some text that was read and a short value. A value of 300 characters that is
  // not found stays unread.
  return text && value.length <= SHOWN_WHOLE_MAX ? { pass: false, observed: 'not found' } : UNREAD
}
