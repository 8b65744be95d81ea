/*
 * Draws the button that stands for the live agents while there are any. The first item leads: its
 * reason picks the words and the data-state, while the length of the list decides whether a count
 * stands beside the icon. An empty list draws nothing.
 */
import { SparklesIcon } from '../../shared/icons/line-icons.tsx'
import { Button } from '../../ui/kit/controls/button.tsx'
import type { AttentionItem } from '../activity/attention.ts'
import styles from './panel.module.css'

const STATE_WORDS = { waiting: 'needs you', working: 'working', finished: 'open' }

function wordingOf(lead: AttentionItem, items: AttentionItem[]): { title: string; label: string } {
  const state = STATE_WORDS[lead.why]
  // One child gives ", 1 helper" and three give ", 3 helpers"; 0 is falsy, so it adds nothing.
  const helpers = lead.children ? `, ${lead.children} ${lead.children === 1 ? 'helper' : 'helpers'}` : ''
  // False for a single item, which makes the label fall back to the lead's name and state.
  const several = items.length > 1 && `${items.length} live agents`
  return {
    title: `${lead.name}: ${state}${helpers}${several ? `. ${several}` : ''}`,
    label: `${several || `${lead.name}, ${state}`}. Open tasks`,
  }
}

interface AgentBadgeProps {
  items: AttentionItem[]
  /** The live page is open. */
  open: boolean
  onOpen(): void
}

/** Tells that agents work or wait, also while the tabs are out of sight. */
export function AgentBadge({ items, open, onOpen }: AgentBadgeProps) {
  const [lead] = items
  if (!lead) return null
  const { title, label } = wordingOf(lead, items)
  return (
    <Button
      tone="plain"
      className={styles.badge}
      title={title}
      aria-label={label}
      aria-expanded={open}
      data-state={lead.why}
      onClick={onOpen}
    >
      <SparklesIcon strokeWidth={1.75} />
      {items.length > 1 && items.length}
    </Button>
  )
}
