/*
 * Draws one step with what is known of it and what can be done about it. A finished step shows how
 * that was established; an open one shows its request, or the reason why Jarn can't take it, and
 * its buttons. Handing over goes straight to the shared `handover`, while the prompt is owned by
 * the parent and arrives as text.
 */
import type { PhaseId } from '../../../../../shared/roadmap/phase-graph.ts'
import type { RoadmapStep } from '../../../../../shared/roadmap/roadmap.ts'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import text from '../../../controls/text.module.css'
import { Mark } from '../../../tiles/agent-plan.tsx'
import { stepConfidence } from '../model/phase-states.ts'
import type { ConfidenceTier } from '../model/records.ts'
import { stepAbility } from '../model/step-ability.ts'
import styles from './journey.module.css'
import { PromptBlock } from './prompt-block.tsx'
import type { Handover } from './use-handover.ts'

/** How Jarn knows that a step is done. */
const FOUND: Record<ConfidenceTier, string> = {
  open: 'Not checked',
  present: 'Found in the project',
  verified: 'Seen working',
}

interface StepRowProps {
  phase: PhaseId
  step: RoadmapStep
  handover: Handover
  /** Shown while it is set. */
  prompt: string | undefined
  /**
   * Asks the parent to open or close the prompt. The row keeps no state for it, which lets the
   * parent allow one open prompt at a time.
   */
  onPrompt(): void
}

export function StepRow({ phase, step, handover, prompt, onPrompt }: StepRowProps) {
  // The kind "none" removes the hand-over button and puts `why` in the text; for other kinds `why`
  // is the button's tooltip. Copying as a prompt is offered in both cases.
  const ability = stepAbility(phase, step)
  // Any status other than "done" is drawn as pending and keeps its buttons, so a step that is
  // partly done can still be handed over.
  const isDone = step.status === 'done'
  return (
    <li className={styles.step} data-done={isDone}>
      <Mark status={isDone ? 'done' : 'pending'} />
      <div>
        <h4>{step.title}</h4>
        {step.detail && <p className={text.note}>{step.detail}</p>}
        {isDone && <p className={text.note}>{FOUND[stepConfidence(step)]}</p>}
        {!isDone && ability.kind !== 'none' && step.ask !== step.title && (
          <p className={text.note}>{step.ask}</p>
        )}
        {!isDone && ability.kind === 'none' && <p className={text.note}>{ability.why}</p>}
        {!isDone && (
          <div className={styles.actions}>
            {ability.kind !== 'none' && (
              <Button small title={ability.why} onClick={() => handover.handOver(phase, step, ability)}>
                {ability.shortLabel}
              </Button>
            )}
            <Button small tone="plain" aria-expanded={prompt !== undefined} onClick={onPrompt}>
              Copy as prompt
            </Button>
          </div>
        )}
        <p className={text.note} data-tone="warn" role="status">
          {handover.noticeFor(step.id)}
        </p>
        {prompt !== undefined && <PromptBlock prompt={prompt} />}
      </div>
    </li>
  )
}
