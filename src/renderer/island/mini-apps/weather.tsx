// biome-ignore-all lint/suspicious/noArrayIndexKey: slots have no identity but their position
import {
  Cloud,
  CloudLightning,
  CloudRain,
  CloudSnow,
  CloudSun,
  Droplet,
  type LucideIcon,
  Sun,
  Wind,
} from 'lucide-react'
import type { WeatherIcon } from '../../../shared/answers/embeds/weather-icon.ts'
import { joined } from '../visuals/labels.ts'
import { Pill } from '../visuals/pill.tsx'
import kit from '../visuals/visuals.module.css'
import styles from './mini-apps.module.css'
import type { MiniAppProps } from './parts/actions.tsx'
import { Head } from './parts/head.tsx'

/**
 * The record type demands a glyph for every `WeatherIcon`, so a new name does not compile until it
 * has one here. Fog shares the cloud, but `data-icon` still tells the two apart.
 */
const GLYPHS: Record<WeatherIcon, LucideIcon> = {
  sun: Sun,
  partly: CloudSun,
  cloud: Cloud,
  fog: Cloud,
  rain: CloudRain,
  storm: CloudLightning,
  snow: CloudSnow,
  wind: Wind,
}

/**
 * A missing icon falls back to the sun. The glyph is hidden from screen readers, which get the
 * text beside it instead.
 */
function WeatherGlyph({ icon = 'sun', size = 22 }: { icon?: WeatherIcon; size?: number }) {
  const Glyph = GLYPHS[icon]
  return <Glyph className={styles.sky} size={size} strokeWidth={1.6} data-icon={icon} aria-hidden="true" />
}

export function WeatherMiniApp({ embed }: MiniAppProps<'weather'>) {
  // Readings are shown as they come, without conversion or added units. The humidity and wind
  // pills are left out whole when their value is missing, since their icon would otherwise stand
  // there alone.
  const { location, temp, condition, icon, high, low, feelsLike, humidity, wind, forecast = [] } = embed
  // Goes to `Head` as its lead, so the current glyph and temperature stand before the location.
  const now = (
    <>
      <WeatherGlyph icon={icon} size={30} />
      <span className={kit.figure}>{temp}</span>
    </>
  )
  return (
    <>
      <Head lead={now} title={location} lines={[condition]} />
      <div className={kit.wrap}>
        <Pill>{joined(high && `H ${high}`, low && `L ${low}`)}</Pill>
        <Pill>{feelsLike && `Feels ${feelsLike}`}</Pill>
        {humidity && (
          <Pill>
            <Droplet className={styles.mark} role="img" aria-label="Humidity" /> {humidity}
          </Pill>
        )}
        {wind && (
          <Pill>
            <Wind className={styles.mark} role="img" aria-label="Wind" /> {wind}
          </Pill>
        )}
      </div>
      <ol className={styles.forecast}>
        {forecast.map((slot, index) => (
          <li key={index}>
            <small className={kit.sub}>{slot.label}</small>
            <WeatherGlyph icon={slot.icon} />
            {slot.temp}
            <small className={kit.sub}>{slot.low}</small>
          </li>
        ))}
      </ol>
    </>
  )
}
