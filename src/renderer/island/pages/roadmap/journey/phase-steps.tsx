/*
 * Lists the evidence and steps of one phase and offers prompts for a single step or for the whole
 * phase. One piece of state says whose prompt is open, and a prompt is built only while it is.
 * Opening one mounts a `PromptBlock`, which also copies the text, so a press on the button both
 * shows and copies.
 */
import { useState } from 'react'
import type { PhaseNode } from '../../../../../shared/roadmap/phase-graph.ts'
import type { ProjectRoadmap } from '../../../../../shared/roadmap/roadmap.ts'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import text from '../../../controls/text.module.css'
import { buildNodePrompt, buildStepPrompt, type PhaseTitles } from '../details/step-prompts.ts'
import type { NodeState } from '../model/records.ts'
import styles from './journey.module.css'
import { PromptBlock } from './prompt-block.tsx'
import { StepRow } from './step-row.tsx'
import type { Handover } from './use-handover.ts'

interface PhaseStepsProps {
  node: PhaseNode
  state: NodeState
  project: ProjectRoadmap
  titles: PhaseTitles
  /**
   * Comes from the journey bar and is shared by all phases, so a step refused in one phase is
   * forgotten when a step of another is handed over.
   */
  handover: Handover
}

/** What was found of a phase, and its steps. */
export function PhaseSteps({ node, state, project, titles, handover }: PhaseStepsProps) {
  /** The id of the step or the phase whose prompt is shown. */
  const [promptOf, setPromptOf] = useState('')
  // Steps and the phase share this one value, so opening one prompt closes the other. Their ids
  // must differ, or two prompts would open together.
  const toggle = (id: string) => setPromptOf(promptOf === id ? '' : id)
  // A phase without assessment data is treated as one without steps: the note is shown, and the
  // prompt for the whole phase stays available.
  const steps = state.phase?.steps ?? []
  return (
    <div className={styles.phase}>
      {state.evidence.length > 0 && (
        <ul className={styles.evidence} aria-label="Found">
          {state.evidence.map((line) => (
            <li key={line}>{line}</li>
          ))}
        </ul>
      )}
      {steps.length === 0 && <p className={text.note}>Jarn has not listed any steps here.</p>}
      {steps.length > 0 && (
        <ol>
          {steps.map((step) => (
            <StepRow
              key={step.id}
              phase={node.id}
              step={step}
              handover={handover}
              prompt={promptOf === step.id ? buildStepPrompt(node, state, step, project, titles) : undefined}
              onPrompt={() => toggle(step.id)}
            />
          ))}
        </ol>
      )}
      <Button small tone="plain" aria-expanded={promptOf === node.id} onClick={() => toggle(node.id)}>
        Review the whole phase as a prompt
      </Button>
      {promptOf === node.id && <PromptBlock prompt={buildNodePrompt(node, state, project, titles)} />}
    </div>
  )
}
