/*
 * Compares the loop's own view of a step with that of a judge, for steps of the tools listed
 * below. Log entries come in through onEntry: a plan is remembered, and a finished step starts a
 * background check that reads the front window, asks for a verdict and reports both views to the
 * console and to analytics. The plan has to arrive before its steps, or the request lacks the
 * planned action and text. Failures in the background are dropped, so the ask goes on regardless.
 */
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { WireStep } from '../../../../shared/loop/plan/wire-plan.ts'
import { scrubScreenText } from '../../../../shared/redaction/redact.ts'
import type { Verdict } from '../../../../shared/safety/run-verdict.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { PerceptionSnapshot } from '../../../desktop/perception/live/records.ts'
import { isPrivateFront } from '../../../desktop/perception/privacy/sensitive-screen.ts'
import type { Verdicts } from '../../../safety/verdicts/install.ts'
import { track } from '../../../telemetry/analytics/track.ts'
import type { EntryOf } from '../../loop/action-log/entries.ts'
import type { LoopFront } from '../../situation/readers.ts'
import type { AskHook } from '../base/deps.ts'

/** The tools whose effect shows in the front window. */
const JUDGED_TOOLS = ['computer', 'open']
const SNAPSHOT_MAX_AGE_MS = 1500
const ELEMENTS_MAX = 80
const LABEL_MAX = 120
const GOAL_MAX = 300
const OBSERVATION_ID_MAX = 120

type Element = Pick<GuideElement, 'tag' | 'label'>
type Step = Pick<WireStep, 'id' | 'tool'> & Partial<Pick<WireStep, 'action' | 'target' | 'text'>>

export interface VerifyShadowDeps {
  verdicts: Pick<Verdicts, 'runVerdict' | 'canAsk'>
  snapshot(): (Pick<PerceptionSnapshot, 'at' | 'partial'> & { elements: Element[] }) | null
  readElements(): Promise<Element[]>
  front(): Promise<LoopFront | null>
}

/** Scrubs before it cuts, because half of a secret no longer matches its pattern. */
const cut = (text: string, max: number) => cutCharsSafe(scrubScreenText(text), max)

function verifyShadowInput(askId: string, seq: number, step: Step, front: LoopFront, elements: Element[]) {
  const { id, tool, action = '', target = '', text } = step
  // The step's text serves as the goal; without one, the tool, action and target are joined.
  const goal = cut(text || [tool, action, target].join(' '), GOAL_MAX)
  // An element's index is given before empty labels are filtered out, so indexes may have gaps:
  // labels "" and "Saved" leave one element with i 1. The limit of 80 also counts the empty ones.
  return {
    ask: goal,
    observed: {
      observationSeq: seq,
      observationId: `loop-${askId}-${id}-${seq}`.slice(0, OBSERVATION_ID_MAX),
      ...presentFields({ app: front.app, frontmost: front.app, window: front.title, url: front.url }),
      elements: elements
        .slice(0, ELEMENTS_MAX)
        .map(({ tag, label }, i) => ({ i, role: tag, label: cut(label, LABEL_MAX) }))
        .filter(({ label }) => label !== ''),
    },
    ledger: { steps: [{ id, step: goal, status: 'running' }] },
    lastAction: { tool, action, target },
    diff: null,
  }
}

function judgesView(answer?: Verdict): 'pass' | 'fail' | 'abstain' | 'none' {
  if (!answer) return 'none'
  // The band is tested before the number, so a verdict of 0.55 in the abstain band does not become
  // a pass.
  if (answer.band === 'abstain' || answer.noul === undefined) return 'abstain'
  return answer.noul >= 0.5 ? 'pass' : 'fail'
}

function verifyAgreement(state: string, answer?: Verdict) {
  // States other than these two count as a fail. Unverified is unknown, which is then never
  // counted as agreement or disagreement.
  const loop = { verified: 'pass', unverified: 'unknown' }[state] ?? 'fail'
  const judge = judgesView(answer)
  if (loop === 'unknown' || judge === 'none' || judge === 'abstain') return { loop, judge, agree: 'n/a' }
  return { loop, judge, agree: loop === judge ? 'yes' : 'no' }
}

/** Asks the hosted judge whether a finished step worked, and records whether the loop agrees. It decides nothing. */
export function verifyShadowHook({ verdicts, snapshot, readElements, front }: VerifyShadowDeps): AskHook {
  let latestPlan: EntryOf<'plan'> | undefined
  // Counts over the life of the hook, across asks, and goes into the observation id, so two checks
  // of the same step get different ids: loop-ask-0001-s1-1, then a higher last number.
  let verifications = 0

  async function currentElements(): Promise<Element[]> {
    const held = snapshot()
    // A held snapshot is used if it is complete, has elements and is younger than 1500 ms;
    // otherwise the elements are read anew, since an older picture may show the window before the
    // step.
    const isFresh = held && !held.partial && Date.now() - held.at < SNAPSHOT_MAX_AGE_MS
    return isFresh && held.elements.length > 0 ? held.elements : readElements()
  }

  async function verifyShadow({ ask_id: askId, result, target, sent }: EntryOf<'step'>): Promise<void> {
    const { id, tool, state } = result
    // Looked up before the first await, so a plan that arrives during the reads cannot change it.
    // The ask's id is compared because step ids may recur in another ask's plan.
    const planned =
      latestPlan?.ask_id === askId ? latestPlan.plan?.steps.find((step) => step.id === id) : undefined
    const step = { id, tool, target, action: planned?.action, text: planned?.text ?? sent }
    const [shown, elements] = await Promise.all([front(), currentElements()])
    // The elements have been read by now, but for a private window they go no further, and the
    // counter does not advance.
    if (!shown || isPrivateFront(shown)) return
    const input = verifyShadowInput(askId, ++verifications, step, shown, elements)
    const { status, ms, answers } = await verdicts.runVerdict('verify', input, {
      mode: 'shadow',
      askId,
      stepId: id,
    })
    // The answer for this very step comes first, and the general one about the effect stands in
    // when it is absent.
    const { loop, judge, agree } = verifyAgreement(state, answers[`step_done:${id}`] ?? answers.effect_landed)
    console.log(
      `[jarn-loop] judge verify shadow ${id} ${tool}: loop ${loop}, judge ${judge} (${status}), agree ${agree}`,
    )
    track('loop_verify_shadow', { tool, loop, judge, agree, status, ms: Math.round(ms) })
  }

  return {
    onEntry(entry) {
      if (entry.t === 'plan') latestPlan = entry
      if (entry.t !== 'step' || entry.result.state === 'skipped' || !JUDGED_TOOLS.includes(entry.result.tool))
        return
      // Without a judge the screen is not read at all.
      if (verdicts.canAsk('verify')) verifyShadow(entry).catch(() => {})
    },
  }
}
