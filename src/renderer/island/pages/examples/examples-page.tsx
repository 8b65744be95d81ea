/*
 * Lists the examples by group and submits the one that is clicked. A click marks the button,
 * records the event and hands the ask to `window.jarnIsland`, without waiting for the outcome.
 */
import { useState } from 'react'
import { trackTyped } from '../../../shared/analytics/track.ts'
import { IS_WIN } from '../../../shared/platform-wording.ts'
import { BareButton } from '../../../ui/kit/controls/button.tsx'
import text from '../../controls/text.module.css'
import profile from '../profile/profile.module.css'
import { PageHead } from '../rows/page-head.tsx'
import { ProfileSection } from '../rows/section.tsx'
import { EXAMPLE_GROUPS } from './example-groups.ts'
import styles from './examples.module.css'

/**
 * Computed from the groups when the module loads, now 4 + 3 + 4 = 11, so the sentence on the page
 * follows the list.
 */
const COUNT = EXAMPLE_GROUPS.flatMap(({ tasks }) => tasks).length

/** Things to ask. A click starts one at once. */
export function ExamplesPage({ onBack }: { onBack(): void }) {
  // The ask clicked last, or empty before the first click. One button carries the mark until
  // another is clicked.
  const [fired, setFired] = useState('')

  function run(ask: string): void {
    setFired(ask)
    trackTyped('example_task_run')
    // The empty catch keeps a failed submit from becoming an unhandled rejection. The mark stays
    // either way.
    window.jarnIsland.submitAsk(ask).catch(() => {})
  }

  return (
    <div className={profile.page}>
      <PageHead title="Examples" backTo="Profile" onBack={onBack} />
      <p className={`${text.note} ${styles.about}`}>
        {COUNT} things to try. Click one and Jarn starts it in the {IS_WIN ? 'pill' : 'notch'} immediately.
      </p>
      {EXAMPLE_GROUPS.map(({ title, tasks }) => (
        <ProfileSection key={title} title={title}>
          {tasks.map(({ emoji, ask }) => (
            <BareButton
              key={ask}
              className={styles.example}
              title="Run this with Jarn"
              data-fired={fired === ask}
              onClick={() => run(ask)}
            >
              <span aria-hidden="true">{emoji}</span>
              {ask}
            </BareButton>
          ))}
        </ProfileSection>
      ))}
    </div>
  )
}
