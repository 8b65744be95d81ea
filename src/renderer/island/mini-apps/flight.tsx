/*
 * Draws a flight card: airline, number and status in the head, and below it the route with a plane
 * placed by progress. The card is a plain function of the embed and keeps no state.
 */
import { Plane } from 'lucide-react'
import { joined } from '../visuals/labels.ts'
import { Pill } from '../visuals/pill.tsx'
import kit from '../visuals/visuals.module.css'
import styles from './mini-apps.module.css'
import { type MiniAppProps, OpenButton } from './parts/actions.tsx'
import { Head } from './parts/head.tsx'

const RouteEnd = ({ code, time, city }: { code: string; time: string; city?: string }) => (
  <p>
    <strong>{code}</strong>
    {time}
    <small className={kit.sub}>{city}</small>
  </p>
)

/**
 * A status that contains "delay" or "cancel" in any letter case gets the warning tone, such as
 * "Delayed" or "CANCELLED"; other texts get the good one.
 */
export function FlightMiniApp({ embed, actions }: MiniAppProps<'flight'>) {
  // `progress` is a percentage from 0 to 100, shared out as the growth of the lines on both sides
  // of the plane: 25 gives 25 to 75. Outside that range one side would be negative, which CSS
  // rejects. Without a value the plane sits in the middle.
  const { airline, flightNumber, status, terminal, gate, progress = 50 } = embed
  return (
    <>
      <Head
        title={`${airline} ${flightNumber}`}
        lines={[joined(terminal && `Terminal ${terminal}`, gate && `Gate ${gate}`)]}
      >
        <Pill tone={/delay|cancel/i.test(status) ? 'warn' : 'good'}>{status}</Pill>
        <OpenButton url={embed.url} actions={actions}>
          Track
        </OpenButton>
      </Head>
      <div className={styles.route}>
        <RouteEnd code={embed.fromCode} time={embed.departTime} city={embed.fromCity} />
        <div aria-hidden="true">
          <i style={{ flexGrow: progress }} />
          <Plane size={16} fill="currentColor" strokeWidth={1} />
          <i style={{ flexGrow: 100 - progress }} />
        </div>
        <RouteEnd code={embed.toCode} time={embed.arriveTime} city={embed.toCity} />
      </div>
    </>
  )
}
