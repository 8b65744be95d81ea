/*
 * Shows the tools of a project and, on request, the form for the user's own plan. The saved plan,
 * the draft and both callbacks are gathered in form and passed on untouched. The parent keeps the
 * draft, so hiding the form, which unmounts it, does not lose the typed text.
 */
import { useState } from 'react'
import type { StackPlan } from '../../../../../shared/roadmap/roadmap.ts'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import text from '../../../controls/text.module.css'
import { ProfileSection } from '../../rows/section.tsx'
import type { ToolRef } from '../model/records.ts'
import { ToolMark } from '../overview/tool-mark.tsx'
import styles from './details.module.css'
import { StackPlanForm } from './stack-plan-form.tsx'

const SHOWN = 5

interface StackRowProps {
  stack: readonly ToolRef[]
  /** The user's own plan. */
  saved: StackPlan
  /** What the user has typed into the plan and not saved. */
  draft: StackPlan | null
  onDraft(draft: StackPlan | null): void
  onSave(plan: StackPlan): Promise<boolean>
}

/** The tools of the project, and the user's own plan for them. */
export function StackRow({ stack, ...form }: StackRowProps) {
  // Turns true with the button and does not go back while the row stays mounted.
  const [showsAll, setShowsAll] = useState(false)
  const [isPlanning, setIsPlanning] = useState(false)
  // With 8 tools, 5 are shown and the button says +3 more. With 5 or fewer, the slice holds the
  // whole stack and the button is absent.
  const shown = showsAll ? stack : stack.slice(0, SHOWN)
  return (
    <ProfileSection title="Stack">
      <div className={styles.stack}>
        {stack.length === 0 && <p className={text.note}>No tools detected yet.</p>}
        <ul>
          {shown.map(({ id, name, logo, provenance }) => (
            <li key={id}>
              <ToolMark logo={logo} label={name} size={16} />
              {name}
              {provenance === 'planned' && <small>Planned</small>}
            </li>
          ))}
          {shown.length < stack.length && (
            <li>
              <Button small tone="plain" onClick={() => setShowsAll(true)}>
                +{stack.length - shown.length} more
              </Button>
            </li>
          )}
        </ul>
        <Button small aria-expanded={isPlanning} onClick={() => setIsPlanning(!isPlanning)}>
          {isPlanning ? 'Hide stack plan' : 'Plan your stack'}
        </Button>
        {isPlanning && <StackPlanForm {...form} />}
      </div>
    </ProfileSection>
  )
}
