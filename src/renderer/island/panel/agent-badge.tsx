import { classNames } from '../../shared/class-names.ts'
import { SparklesIcon } from '../../shared/icons/line-icons.tsx'
import { Button } from '../../ui/kit/controls/button.tsx'
import type { AttentionItem } from '../activity/attention.ts'
import styles from './panel.module.css'

const STATE_WORDS = { waiting: 'needs you', working: 'working', finished: 'open' }

function wordingOf(items: AttentionItem[]): { title: string; label: string } {
  const [lead] = items
  if (!lead)
    return {
      title: 'Live agents: nothing running. Start one',
      label: 'Live agents, nothing running. Open tasks',
    }
  const state = STATE_WORDS[lead.why]
  const helpers = lead.children ? `, ${lead.children} ${lead.children === 1 ? 'helper' : 'helpers'}` : ''
  const several = items.length > 1 && `${items.length} live agents`
  return {
    title: `${lead.name}: ${state}${helpers}${several ? `. ${several}` : ''}`,
    label: `${several || `${lead.name}, ${state}`}. Open tasks`,
  }
}

interface AgentBadgeProps {
  items: AttentionItem[]
  /** The live page is open. */
  open?: boolean
  tourHot?: boolean
  onOpen(): void
}

export function AgentBadge({ items, open = false, tourHot = false, onOpen }: AgentBadgeProps) {
  const { title, label } = wordingOf(items)
  return (
    <Button
      tone="plain"
      className={classNames(styles.badge, tourHot && 'notch-tour-hot')}
      title={title}
      aria-label={label}
      aria-expanded={open}
      data-state={items[0]?.why ?? 'idle'}
      data-tour="live"
      onClick={onOpen}
    >
      <SparklesIcon strokeWidth={1.75} />
      {items.length > 1 && items.length}
    </Button>
  )
}
