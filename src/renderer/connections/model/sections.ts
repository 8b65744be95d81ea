import {
  CONNECTOR_GROUP_TITLES,
  CONNECTOR_GROUPS,
  type ConnectorGroup,
} from '../../../shared/connectors/groups.ts'
import { ownLine } from '../../shared/platform-wording.ts'
import type { CatalogCard } from './cards.ts'

export type SidebarItem = 'all' | 'connected' | ConnectorGroup

export const SIDEBAR_TITLES = { all: 'All services', connected: 'Connected' } as const

export const titleOf = (item: SidebarItem): string =>
  ownLine(item === 'all' || item === 'connected' ? SIDEBAR_TITLES[item] : CONNECTOR_GROUP_TITLES[item])

/** Whether the user has connected the service, even if it needs a new sign-in. */
export const isMine = ({ state }: CatalogCard) => state !== 'off'

/** Every word of the search has to occur. */
export const matchesQuery = ({ haystack }: CatalogCard, query: string) =>
  query
    .toLowerCase()
    .split(/\s+/)
    .every((word) => haystack.includes(word))

export interface CatalogSection {
  id: SidebarItem
  title: string
  cards: CatalogCard[]
}

/** The sections to show for a choice in the sidebar, or for a search through all services. */
export function catalogSections(
  cards: readonly CatalogCard[],
  selected: SidebarItem,
  query: string,
): CatalogSection[] {
  const section = (id: SidebarItem, chosen: readonly CatalogCard[]): CatalogSection => ({
    id,
    title: titleOf(id),
    cards: [...chosen.filter(({ soon }) => !soon), ...chosen.filter(({ soon }) => soon)],
  })
  const grouped = (chosen: readonly CatalogCard[]) =>
    CONNECTOR_GROUPS.map((group) =>
      section(
        group,
        chosen.filter((card) => card.group === group),
      ),
    )
  const mine = () => section('connected', cards.filter(isMine))

  function sections(): CatalogSection[] {
    if (query.trim()) return grouped(cards.filter((card) => matchesQuery(card, query.trim())))
    if (selected === 'all') return [mine(), ...grouped(cards.filter((card) => !isMine(card)))]
    if (selected === 'connected') return [mine()]
    return [
      section(
        selected,
        cards.filter(({ group }) => group === selected),
      ),
    ]
  }
  return sections().filter((each) => each.cards.length > 0)
}

/** The choices of the sidebar with the number of their cards, without empty groups. */
export function sidebarItems(cards: readonly CatalogCard[]): { id: SidebarItem; count: number }[] {
  const groups = CONNECTOR_GROUPS.map((id) => ({
    id,
    count: cards.filter(({ group }) => group === id).length,
  }))
  return [
    { id: 'all', count: cards.length },
    { id: 'connected', count: cards.filter(isMine).length },
    ...groups.filter(({ count }) => count > 0),
  ]
}
