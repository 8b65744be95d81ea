/*
 * Renders the layers of the glow once as markup and leaves their movement to the loop behind
 * `registerVoiceBeam`, which gets the host element. The styles hold `var()` references that end in
 * this instance's id, so the layers can change without a new render. While the beam is active, the
 * loop fetches the voice level through a callback.
 */
import { useEffect, useEffectEvent, useId, useRef } from 'react'
import { registerVoiceBeam } from './animation.ts'
import styles from './beam.module.css'
import { VOICE_BEAM_PALETTES } from './colors.ts'
import { STRIP_BEAM } from './config.ts'
import { beamBlobGradients, beamCoreCss, beamVar } from './layers.ts'

/** The glow along the bottom edge of a view. It follows `level`, from 0 to 1, and fades once it is not `active`. */
export function VoiceBeam({ level, active }: { level: number; active: boolean }) {
  // The id becomes part of CSS variable names and of `url(#…)`, where the punctuation that React
  // puts into it would need escaping.
  const id = useId().replace(/\W/g, '')
  const host = useRef<HTMLDivElement>(null)
  // Reads the newest level without being a dependency, so a change of level does not register the
  // beam again.
  const readLevel = useEffectEvent(() => level)
  useEffect(() => {
    // The returned function is the effect's cleanup, so it runs when `active` turns false or the
    // view goes away.
    if (active) return registerVoiceBeam(host.current!, { ...STRIP_BEAM, id }, { level: () => readLevel() })
  }, [id, active])

  const background = beamBlobGradients({
    id,
    colors: VOICE_BEAM_PALETTES[STRIP_BEAM.palette][STRIP_BEAM.theme],
    alpha: 0.6,
    widthScale: 1.3,
    heightScale: 0.6,
    offsetY: 3,
    fadePercent: 100,
  })
  const blurred = (name: string) => ({ filter: `blur(var(${beamVar(name, id)}))` })
  return (
    <div
      ref={host}
      className={styles.beam}
      aria-hidden="true"
      data-voice-beam={id}
      data-active={active || undefined}
      data-fading={!active || undefined}
    >
      <svg aria-hidden="true">
        <filter id={`${id}-warp`}>
          <feTurbulence type="fractalNoise" baseFrequency="0.03" />
          <feDisplacementMap
            in="SourceGraphic"
            scale={STRIP_BEAM.distortion}
            xChannelSelector="R"
            yChannelSelector="G"
          />
        </filter>
      </svg>
      <div style={{ background }} />
      <div
        style={{
          background,
          filter: `url(#${id}-warp)`,
          clipPath: `var(${beamVar('clip-below', id)}, inset(100%))`,
        }}
      />
      <div className={styles.core} data-voice-beam-core>
        <div style={beamCoreCss({ ...STRIP_BEAM, id })} />
      </div>
      <canvas data-voice-beam-band-halo style={blurred('band-halo-blur')} />
      <canvas data-voice-beam-band style={blurred('band-blur')} />
    </div>
  )
}
