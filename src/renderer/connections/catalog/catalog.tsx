/*
 * Lays out the service cards in titled sections, followed by a card for requesting a service.
 * catalogSections decides from the selection and the query which cards appear. Clicks are passed
 * up through the callbacks, and nothing is stored here.
 */
import { Plus } from 'lucide-react'
import { BareButton, Button } from '../../ui/kit/controls/button.tsx'
import type { CatalogCard } from '../model/cards.ts'
import { REQUEST_COPY } from '../model/request-copy.ts'
import { type CatalogSection, catalogSections, type SidebarItem } from '../model/sections.ts'
import type { ServicesState } from '../services.ts'
import { Card } from './card.tsx'
import styles from './catalog.module.css'

interface CatalogProps {
  cards: readonly CatalogCard[]
  selected: SidebarItem
  query: string
  services: Pick<ServicesState, 'busy' | 'error'>
  showAll(): void
  open(card: CatalogCard): void
  act(card: CatalogCard): void
  request(name: string): void
}

/**
 * Shown when there is no search and no section, beside the button that leads to all services.
 */
const WITHOUT_CONNECTIONS = 'Nothing is connected yet. Connect a service, and ask Jarn about it.'

/**
 * With a name, the card offers to request just that. Without one it shows the general title.
 */
function RequestCard({ name, open }: { name: string; open(): void }) {
  return (
    <section className={styles.section}>
      <h2>{REQUEST_COPY.sectionTitle}</h2>
      <ul className={styles.cards}>
        <li className={styles.card}>
          <BareButton
            className={styles.opener}
            aria-label={name ? `Request ${name}` : REQUEST_COPY.cardTitle}
            onClick={() => open()}
          />
          <span className={styles.plus}>
            <Plus size={16} aria-hidden="true" />
          </span>
          <span className={styles.words}>
            <span className={styles.name}>{name ? `Request ${name}` : REQUEST_COPY.cardTitle}</span>
            <span className={styles.line}>{REQUEST_COPY.cardLine}</span>
          </span>
        </li>
      </ul>
    </section>
  )
}

/** The cards of the chosen services, or of those that the search finds. */
export function Catalog({ cards, selected, query, services, showAll, open, act, request }: CatalogProps) {
  // There is one error at a time and it carries its service, so only the matching card receives
  // the text.
  const { busy, error } = services
  // Trimmed, so a query of spaces counts as no search for the texts and the request card.
  const name = query.trim()
  const sections = catalogSections(cards, selected, query)
  // Wrapped in a function so that the sections can be mapped. The id serves as the key.
  const section = ({ id, title, cards: shown }: CatalogSection) => (
    <section className={styles.section} key={id} aria-label={title}>
      <h2>{title}</h2>
      <ul className={styles.cards}>
        {shown.map((card) => (
          <Card
            key={card.service}
            card={card}
            busy={busy}
            error={error?.service === card.service ? error.text : undefined}
            open={open}
            act={act}
          />
        ))}
      </ul>
    </section>
  )
  // The empty state has two forms: a search without matches names what was typed, and an empty
  // selection offers all services. The request card comes with a search, even one that found
  // something, and with the `all` selection.
  return (
    <>
      {sections.map(section)}
      {sections.length === 0 && (
        <div className={styles.empty}>
          <p>{name ? `No service matches “${name}”.` : WITHOUT_CONNECTIONS}</p>
          {!name && <Button onClick={() => showAll()}>Show all services</Button>}
        </div>
      )}
      {(name || selected === 'all') && <RequestCard name={name} open={() => request(name)} />}
    </>
  )
}
