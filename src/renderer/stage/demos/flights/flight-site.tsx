/*
 * Draws the results page of a flight search from its props and handles no clicks itself. The rows
 * are rendered in the order of FLIGHTS at all times, and sorting only changes the vertical offset
 * of each one. The elements so keep their place in the DOM, which lets a style sheet animate the
 * move. The bag and sort filters carry the anchors that FlightsDemo acts on.
 */
import {
  ArrowDownUp,
  ArrowLeftRight,
  Calendar,
  Hotel,
  Luggage,
  MapPin,
  Plane,
  ShieldCheck,
  SlidersHorizontal,
  TrendingDown,
  User,
} from 'lucide-react'
import { BrowserWindow } from '../shared/browser-window.tsx'
import { AirlineBadge } from './airline-badge.tsx'
import styles from './flight-site.module.css'
import { byTotal, duration, FLIGHTS, type Flight, totalOf } from './flights.ts'

/**
 * `best` is matched by identity, so it must be an object out of FLIGHTS; an equal copy would mark
 * no row.
 */
interface FlightSiteProps {
  /** Whether the prices contain a checked bag. */
  hasBag: boolean
  /**
   * Sorts by the total with a bag, whatever `hasBag` says. FlightsDemo therefore keeps the bag on
   * while sorted, so that the prices on screen rise from top to bottom.
   */
  isSorted: boolean
  /** The flight that Jarn recommends. */
  best?: Flight
  active?: boolean
}

/**
 * The airline alone would repeat, as Delta and United each appear twice. With the departure added
 * the key is unique, such as "Delta 7:00 AM".
 */
const idOf = ({ airline, leaves }: Flight) => `${airline} ${leaves}`

/**
 * Route and date are fixed text, so they have to be kept in step with FLIGHTS by hand.
 */
const SearchForm = () => (
  <section className={styles.search}>
    <p>
      <MapPin size={15} />
      Chicago
    </p>
    <ArrowLeftRight size={15} />
    <p>
      <MapPin size={15} />
      Seattle
    </p>
    <p>
      <Calendar size={15} />
      Fri, Oct 16
    </p>
    <p>
      <User size={15} />1 adult
    </p>
    <b>Search</b>
  </section>
)

const PriceOutlook = () => (
  <aside className={styles.outlook}>
    <h3>
      <TrendingDown size={17} />
      Prices are low
    </h3>
    <p>Flights on this route usually cost $40 more.</p>
    <h3>
      <ShieldCheck size={17} />
      Hold a price
    </h3>
    <p>Keep a fare for 24 hours while you decide.</p>
  </aside>
)

/** The drawn window of a flight search. */
export function FlightSite({ hasBag, isSorted, best, active }: FlightSiteProps) {
  // Used only to look up positions. That works because `byTotal` returns a new array of the same
  // objects and leaves FLIGHTS as it was. A row's offset is its index here times 68: the sorted
  // totals are 240, 243, 264, 316 and 347, so the 11:30 AM Delta moves from index 3, at 204px, to
  // 0px.
  const order = isSorted ? byTotal(FLIGHTS) : FLIGHTS
  return (
    <BrowserWindow
      width={1100}
      height={580}
      address="pinion.example/flights"
      active={active}
      className={styles.site}
    >
      <nav className={styles.nav}>
        <strong>
          <Plane size={20} />
          pinion
        </strong>
        <span data-selected="">
          <Plane size={14} />
          Flights
        </span>
        <span>
          <Hotel size={14} />
          Stays
        </span>
      </nav>
      <SearchForm />
      <div className={styles.filters}>
        <span>
          <SlidersHorizontal size={13} />
          Filters
        </span>
        <span data-anchor="flights-bag" data-on={hasBag || undefined}>
          <Luggage size={13} />
          With a checked bag
        </span>
        <span data-anchor="flights-sort" data-on={isSorted || undefined}>
          <ArrowDownUp size={13} />
          {isSorted ? 'Lowest price' : 'Departure'}
        </span>
      </div>
      <ol className={styles.results}>
        {FLIGHTS.map((flight) => (
          <li
            key={idOf(flight)}
            data-best={flight === best || undefined}
            style={{ translate: `0 ${order.indexOf(flight) * 68}px` }}
          >
            <AirlineBadge airline={flight.airline} />
            <div>
              <strong>
                {flight.leaves} – {flight.lands}
              </strong>
              {flight.airline}
            </div>
            <div>
              {duration(flight.minutes)}
              <small>{flight.via ? `1 stop, ${flight.via}` : 'Nonstop'}</small>
            </div>
            <div>
              <strong>${hasBag ? totalOf(flight) : flight.fare}</strong>
              <small>{hasBag ? 'with a bag' : `+ $${flight.bagFee} for a bag`}</small>
            </div>
          </li>
        ))}
      </ol>
      <PriceOutlook />
    </BrowserWindow>
  )
}
