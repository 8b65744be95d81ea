/*
 * Lists the groups of services for choosing one, with a button for adding a server below. It keeps
 * no state: the selection comes in and clicks go out.
 */
import { Plus } from 'lucide-react'
import { BareButton } from '../../ui/kit/controls/button.tsx'
import type { CatalogCard } from '../model/cards.ts'
import { type SidebarItem, sidebarItems, titleOf } from '../model/sections.ts'
import styles from './sidebar.module.css'

interface SidebarProps {
  cards: readonly CatalogCard[]
  /** Undefined while a search goes through all services. */
  selected: SidebarItem | undefined
  select(item: SidebarItem): void
  addServer(): void
}

export function Sidebar({ cards, selected, select, addServer }: SidebarProps) {
  // Relies on sidebarItems putting `all` and `connected` first. What remains goes into the second
  // list, and the assertions below hold only with that order.
  const [all, connected, ...groups] = sidebarItems(cards)
  // Counts stay hidden until there are cards, so no row of zeros is shown. With `selected`
  // undefined, no item is marked as current.
  const item = ({ id, count }: { id: SidebarItem; count: number }) => (
    <li key={id}>
      <BareButton
        className={styles.item}
        aria-current={id === selected ? 'true' : undefined}
        onClick={() => select(id)}
      >
        <span className={styles.label}>{titleOf(id)}</span>
        {cards.length > 0 && <span className={styles.count}>{count}</span>}
      </BareButton>
    </li>
  )
  return (
    <nav className={styles.sidebar} aria-label="Services">
      <h1>Connections</h1>
      <ul>
        {item(all!)}
        {item(connected!)}
      </ul>
      <ul className={styles.groups}>{groups.map(item)}</ul>
      <BareButton className={styles.item} onClick={() => addServer()}>
        <Plus size={14} aria-hidden="true" />
        <span className={styles.label}>Add a server</span>
      </BareButton>
    </nav>
  )
}
