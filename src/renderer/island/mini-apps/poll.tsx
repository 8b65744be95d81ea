// biome-ignore-all lint/suspicious/noArrayIndexKey: options have no identity but their position
import { useState } from 'react'
import { BareButton } from '../../ui/kit/controls/button.tsx'
import { Pill } from '../visuals/pill.tsx'
import kit from '../visuals/visuals.module.css'
import styles from './mini-apps.module.css'
import type { MiniAppProps } from './parts/actions.tsx'
import { Head } from './parts/head.tsx'

/**
 * The row's bar follows the score: 40 prints "40%" and stretches the background to 40% of the
 * width. A score of 0 is still drawn, because the check is against undefined.
 */
export function PollMiniApp({ embed: { title, subtitle, options }, actions }: MiniAppProps<'poll'>) {
  // Undefined until the first click, so no option starts out pressed.
  const [picked, setPicked] = useState<number>()
  return (
    <>
      <Head title={title} lines={[subtitle]} />
      <ul className={styles.options}>
        {options.map(({ label, badge, score, detail, ask }, index) => (
          <li key={index}>
            <BareButton
              title={ask}
              aria-pressed={picked === index}
              onClick={() => {
                // Runs for an option without `ask` too, which then only shows the choice. A second
                // click on the same option keeps it picked and sends its ask again.
                setPicked(index)
                if (ask) actions.onAsk?.(ask, label)
              }}
            >
              <span className={kit.line}>
                {label}
                <Pill tone="accent">{badge}</Pill>
                {score !== undefined && <span className={styles.score}>{score}%</span>}
              </span>
              <small className={kit.sub}>{detail}</small>
              {score !== undefined && <i style={{ backgroundSize: `${score}% 100%` }} />}
            </BareButton>
          </li>
        ))}
      </ul>
    </>
  )
}
