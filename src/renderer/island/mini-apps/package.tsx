/*
 * Draws a parcel card: what is coming, its carrier and status, then the fixed list of delivery
 * stages with the progress marked. Last location and expected arrival follow if the embed has
 * either.
 */
import { MapPin } from 'lucide-react'
import { PACKAGE_STAGES } from '../../../shared/answers/embeds/schemas.ts'
import { classNames } from '../../shared/class-names.ts'
import { joined } from '../visuals/labels.ts'
import { Pill } from '../visuals/pill.tsx'
import kit from '../visuals/visuals.module.css'
import styles from './mini-apps.module.css'
import { type MiniAppProps, OpenButton } from './parts/actions.tsx'
import { Head } from './parts/head.tsx'

export function PackageMiniApp({ embed, actions }: MiniAppProps<'package'>) {
  // `stage` counts from 1 while the list's index counts from 0. Stage 2 marks the first two labels
  // as reached and the second as the current step; stage 0 would mark none.
  const { item, carrier, trackingNumber, status, stage, eta, lastLocation } = embed
  // Without an item name the carrier makes the title. The arrival text is built just when `eta` is
  // set, which keeps the word "undefined" out of the pill.
  return (
    <>
      <Head title={item ?? `${carrier} Delivery`} lines={[joined(carrier, trackingNumber)]}>
        <Pill tone="accent">{status}</Pill>
        <OpenButton url={embed.url} actions={actions}>
          Track
        </OpenButton>
      </Head>
      <ol className={styles.stages}>
        {PACKAGE_STAGES.map((label, index) => (
          <li key={label} data-reached={index < stage} aria-current={index + 1 === stage && 'step'}>
            {label}
          </li>
        ))}
      </ol>
      {(lastLocation || eta) && (
        <div className={kit.line}>
          {lastLocation && (
            <small className={classNames(kit.sub, kit.grow)}>
              <MapPin className={styles.mark} aria-hidden="true" /> {lastLocation}
            </small>
          )}
          <Pill>{eta && `ETA ${eta}`}</Pill>
        </div>
      )}
    </>
  )
}
