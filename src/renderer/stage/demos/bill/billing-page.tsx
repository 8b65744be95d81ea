/*
 * Draws a still account page in which one flag, `renews`, drives what changes: the switch's
 * `data-on`, the next charge and the plan's end. Nothing here holds state or handles a click, so
 * the page changes only when the parent passes new props. The `data-anchor` names give the setting
 * and its switch fixed handles to find them by.
 */
import { Bell, CreditCard, HardDrive, Info, Receipt, User } from 'lucide-react'
import { BrowserWindow } from '../shared/browser-window.tsx'
import styles from './billing-page.module.css'

/**
 * With `renews` true the page reads $14.99 on December 1 and an end of Never. With false it reads
 * None and November 30.
 */
interface BillingPageProps {
  /** Whether the plan renews by itself. */
  renews: boolean
  /**
   * Passed on to the window frame, where leaving it out counts as false.
   */
  active?: boolean
}

/**
 * The order matters: the page marks index 1 as selected, so Plan & billing must stay second to
 * match the heading.
 */
const NAV = [
  { label: 'Profile', Icon: User },
  { label: 'Plan & billing', Icon: CreditCard },
  { label: 'Storage', Icon: HardDrive },
  { label: 'Receipts', Icon: Receipt },
  { label: 'Notices', Icon: Bell },
]

/**
 * Each date is also its row's React key, so a date may appear only once.
 */
const RECEIPTS = ['Oct 1', 'Sep 1', 'Aug 1']

/** The drawn account page of a storage service, with a setting that is hard to understand. */
export const BillingPage = ({ renews, active }: BillingPageProps) => (
  <BrowserWindow
    width={1100}
    height={580}
    address="attic.example/account/billing"
    active={active}
    className={styles.page}
  >
    <nav>
      <strong>attic</strong>
      <ul>
        {NAV.map(({ label, Icon }, i) => (
          <li key={label} data-selected={i === 1 || undefined}>
            <Icon size={16} />
            {label}
          </li>
        ))}
      </ul>
    </nav>
    <article>
      <h1>Plan & billing</h1>
      <section className={styles.plan}>
        <div>
          <strong>Keeper, 2 TB</strong>
          Promo price until November 30
        </div>
        <b>
          $4.99<small> / month</small>
        </b>
      </section>
      <section className={styles.setting} data-anchor="ee-auto-renew">
        <h2>
          Auto-Renew & Priority Archive
          <Info size={15} />
          <i className={styles.switch} data-anchor="ee-switch" data-on={renews || undefined} />
        </h2>
        <p>
          Subscriptions with Priority Archive entitlement recur at the then-current standard rate upon
          conclusion of the promotional term, unless recurrence is disabled beforehand.
        </p>
      </section>
      <dl className={styles.next}>
        <dt>Next charge</dt>
        <dd>{renews ? '$14.99 on December 1' : 'None'}</dd>
        <dt>Plan ends</dt>
        <dd>{renews ? 'Never' : 'November 30'}</dd>
      </dl>
    </article>
    <aside>
      <h2>Receipts</h2>
      <ul>
        {RECEIPTS.map((date) => (
          <li key={date}>
            <Receipt size={15} />
            {date}
            <span>$4.99</span>
          </li>
        ))}
      </ul>
    </aside>
  </BrowserWindow>
)
