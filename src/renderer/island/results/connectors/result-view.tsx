// biome-ignore-all lint/suspicious/noArrayIndexKey: records have no identity but their position
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, numberOr } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import { classNames } from '../../../shared/class-names.ts'
import { EvidenceLink } from '../../visuals/evidence-link.tsx'
import { DataTable } from '../../visuals/tables/data-table.tsx'
import kit from '../../visuals/visuals.module.css'
import styles from '../results.module.css'
import { connectorTableView } from './views.ts'

/** The records that an ask found or changed in a connected service, as a table or a list. */
export function ConnectorResultView({ card: raw }: { card: unknown }) {
  // Anything that is not an object counts as an empty card, which has no items and so draws
  // nothing.
  const card = asObject(raw) ?? {}
  // Records without a title are dropped before the check below. That check also governs the table:
  // a card with a table but no titled item shows nothing.
  const items = objectsOf(card.items).filter(({ title }) => trimmedText(title))
  if (items.length === 0) return null
  const service = trimmedText(card.service)
  // When this gives a table, it replaces the list, and the items then serve only for the check
  // above.
  const table = connectorTableView(card.table)
  const heading = `${card.kind === 'changed' ? 'Changed in' : 'From'} ${service}`
  // A table titled "Open issues" from the service "Tracker" is headed "Open issues in Tracker".
  // Without a table title the heading is "From Tracker", or "Changed in Tracker" for a change.
  const title = table?.title ? `${table.title} in ${service}` : heading
  // Used by the list alone, as its last row; 0 leaves that row out. A table brings its own more
  // text, which stands in the foot beside the link.
  const more = numberOr(card.more, 0)

  return (
    <section className={kit.visual} aria-label={title}>
      <p className={kit.sub}>{title}</p>
      {table ? (
        <DataTable
          columns={table.columns}
          rows={table.rows}
          cycle={[title, ...table.columns, table.rows.length].join('|')}
        />
      ) : (
        <ul className={classNames(kit.panel, kit.rows)}>
          {items.map((item, index) => (
            <li key={index} className={kit.line}>
              <p className={kit.grow}>
                {trimmedText(item.title)}
                <small className={kit.sub}>{trimmedText(item.subtitle)}</small>
              </p>
              <EvidenceLink url={item.url}>Open</EvidenceLink>
            </li>
          ))}
          {more > 0 && <li className={kit.sub}>{more} more</li>}
        </ul>
      )}
      {(table?.more || table?.url) && (
        <p className={styles.foot}>
          <span className={kit.grow}>{table.more}</span>
          <EvidenceLink url={table.url}>Open in {service}</EvidenceLink>
        </p>
      )}
    </section>
  )
}
