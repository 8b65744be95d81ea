// biome-ignore-all lint/suspicious/noArrayIndexKey: cities have no identity but their position
import { Moon, Sun } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { EmbedOf } from '../../../shared/answers/embeds/schemas.ts'
import { Button } from '../../ui/kit/controls/button.tsx'
import { joined } from '../visuals/labels.ts'
import { Pill } from '../visuals/pill.tsx'
import { Slider } from '../visuals/slider.tsx'
import kit from '../visuals/visuals.module.css'
import styles from './mini-apps.module.css'
import type { MiniAppProps } from './parts/actions.tsx'
import { Head } from './parts/head.tsx'

/**
 * The rows show whole minutes, so a reading trails the real time by about half a minute at most.
 */
const REFRESH_MS = 30_000
const HOUR_MS = 3_600_000
const MAX_SHIFT_HOURS = 12

/**
 * `at` is one moment in epoch milliseconds, the same for each row, and only the formatting applies
 * the zone. `timeZone` has to be a name that `Intl` knows, as the constructor throws a RangeError
 * otherwise.
 */
function CityRow({ city, timeZone, label, at }: EmbedOf<'worldclock'>['cities'][number] & { at: number }) {
  const format = (options: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat('en-US', { timeZone, ...options })
  // The h23 cycle makes midnight 0 and leaves out AM and PM, so that the hour can be read as a
  // number.
  const parts = format({
    weekday: 'short',
    hour: 'numeric',
    hourCycle: 'h23',
    timeZoneName: 'short',
  }).formatToParts(at)
  const part = (name: Intl.DateTimeFormatPartTypes) => parts.find(({ type }) => type === name)?.value
  const hour = Number(part('hour'))
  // Minutes do not count: 18:59 is still day, and 19:00 is night.
  const isDay = hour >= 7 && hour <= 18
  const Glyph = isDay ? Sun : Moon
  return (
    <li className={kit.line}>
      <p className={kit.grow}>
        {city}
        <small className={kit.sub}>{label ?? joined(part('weekday'), part('timeZoneName'))}</small>
      </p>
      <span className={styles.clock}>{format({ hour: 'numeric', minute: '2-digit' }).format(at)}</span>
      <Glyph
        className={styles.sky}
        size={14}
        role="img"
        aria-label={isDay ? 'Day' : 'Night'}
        data-icon={isDay ? 'sun' : 'moon'}
      />
    </li>
  )
}

export function WorldClockMiniApp({ embed: { title = 'World Clock', cities } }: MiniAppProps<'worldclock'>) {
  const [now, setNow] = useState(Date.now)
  // Hours added to the live time, so shifted clocks keep moving. A shift of 3 adds 10,800,000 ms.
  const [shift, setShift] = useState(0)
  // The empty dependency list gives one interval for the component's whole life, cleared when it
  // unmounts.
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), REFRESH_MS)
    return () => clearInterval(timer)
  }, [])
  // Gives "+3h" or "-5h", as a negative number brings its own sign. Both places that use it check
  // for 0 first and show "Live" or "Now".
  const shiftText = `${shift > 0 ? '+' : ''}${shift}h`
  return (
    <>
      <Head title={title}>
        {shift === 0 ? (
          <Pill tone="good">Live</Pill>
        ) : (
          <Button small onClick={() => setShift(0)}>
            {shiftText} · Reset
          </Button>
        )}
      </Head>
      <ul className={kit.stack}>
        {cities.map((city, index) => (
          <CityRow key={index} {...city} at={now + shift * HOUR_MS} />
        ))}
      </ul>
      <Slider
        label="Shift"
        aria-label="Compare hours across time zones"
        min={-MAX_SHIFT_HOURS}
        max={MAX_SHIFT_HOURS}
        value={shift}
        valueText={shift === 0 ? 'Now' : shiftText}
        onValue={setShift}
      />
    </>
  )
}
