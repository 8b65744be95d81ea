// biome-ignore-all lint/suspicious/noArrayIndexKey: two cards may have one address
import { Globe, MapPin, ShoppingBag } from 'lucide-react'
import { useState } from 'react'
import { classNames } from '../../../shared/class-names.ts'
import { useSiteFavicon } from '../../../shared/icons/favicon.ts'
import text from '../../controls/text.module.css'
import { OutsideLink } from '../../visuals/evidence-link.tsx'
import { Pill } from '../../visuals/pill.tsx'
import kit from '../../visuals/visuals.module.css'
import { type CleanCard, cardMetaLine, sanitizeResultCards } from './clean-cards.ts'
import styles from './result-cards.module.css'

/**
 * Needs an entry for each kind of card, as the thumbnail draws its glyph from here without a
 * check.
 */
const FALLBACK_GLYPHS = { place: MapPin, product: ShoppingBag, web: Globe }

/** The card's picture, else its site's icon, else a glyph for its kind. */
function CardThumbnail({ kind, imageUrl, domain }: CleanCard) {
  const favicon = useSiteFavicon(domain)
  // Holds addresses rather than a step number. If another card takes this place in the list, the
  // old failures do not count against its picture.
  const [failed, setFailed] = useState<string[]>([])
  // Takes the first address that exists and has not failed. If the picture cannot load, onError
  // adds it to the list and the next render tries the site's icon; if that fails too, src is
  // undefined and the glyph appears. The key on the image makes a new element for each address.
  const src = [imageUrl, favicon].find((address) => address && !failed.includes(address))
  const Glyph = FALLBACK_GLYPHS[kind]
  return (
    <span className={styles.thumbnail}>
      {src ? (
        <img
          key={src}
          src={src}
          alt=""
          loading="lazy"
          decoding="async"
          referrerPolicy="no-referrer"
          draggable={false}
          data-site-icon={src === favicon}
          onError={() => setFailed([...failed, src])}
        />
      ) : (
        <Glyph size={14} aria-hidden="true" data-fallback-icon={kind} />
      )}
    </span>
  )
}

interface ResultCardsProps {
  /**
   * Unknown on purpose: the data is checked in sanitizeResultCards, so callers can pass it on as
   * they got it.
   */
  cards: unknown
  onOpenUrl?(url: string): void
  className?: string
}

export function ResultCards({ cards, onOpenUrl, className }: ResultCardsProps) {
  // Runs on each render and returns new objects, so the cards cannot serve as stable identities.
  const clean = sanitizeResultCards(cards)
  if (clean.length === 0) return null
  // A product with a price shows it beside the title in place of the badge, which is why
  // cardMetaLine leaves the price out for products. A place has its price in the small line and
  // keeps the badge.
  return (
    <section className={classNames(kit.panel, styles.cards, className)} aria-label="Result links">
      {clean.map((card, index) => (
        <OutsideLink key={index} href={card.url} title={card.url} onOpen={onOpenUrl}>
          <CardThumbnail {...card} />
          <span className={kit.grow}>
            <span className={kit.line}>
              <strong className={text.oneLine} title={card.title}>
                {card.title}
              </strong>
              {card.kind === 'product' && card.price ? (
                <span className={styles.price}>{card.price}</span>
              ) : (
                <Pill>{card.badge}</Pill>
              )}
            </span>
            <small className={classNames(kit.sub, text.oneLine)}>{cardMetaLine(card)}</small>
          </span>
          <span className={styles.action}>{card.actionLabel}</span>
        </OutsideLink>
      ))}
    </section>
  )
}
