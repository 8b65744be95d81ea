/*
 * Runs the frame loop of a glow that follows a voice. Each drawn frame samples the audio, smooths
 * it, writes CSS variables on the host and shapes the clip paths, the warp filter and the canvases
 * from one set of points. `levels` and `drawnAt` carry the state from one frame to the next. The
 * loop and the audio source live until the returned function is called, so the caller must call it
 * when the element goes.
 */
import { clamp } from '../../../../shared/util/clamp.ts'
import { prefersReducedMotion } from '../../../shared/reduced-motion.ts'
import { attachBeamSource, type BeamLevels, type BeamSource } from './audio.ts'
import { bandBlurPx, paintBeamBand } from './band.ts'
import type { BeamConfig } from './config.ts'
import { beamBandPoints, fitBeamWarpFilter, setBeamClipPaths } from './curve.ts'
import { BLOBS, beamVar } from './layers.ts'

/** About every second frame: the glow is soft, and it runs while speech is being recorded. */
const FRAME_MS = 30
/**
 * Time constants: the glow rises fast with a syllable and sinks slowly, so it does not flicker
 * between words.
 */
const ATTACK_MS = 60
const DECAY_MS = 260
const SWAY_PX = 9

/**
 * Moves towards the target by a share that depends on the elapsed time, so two steps of 30 ms
 * equal one of 60. The square root lifts quiet sounds: a target of 0.25 has the goal 0.5, and from
 * 0 the value reaches about 0.32 after 60 ms.
 */
function follow(current: number, target: number, elapsedMs: number): number {
  const goal = Math.sqrt(clamp(target, 0, 1))
  return goal + (current - goal) * Math.exp(-elapsedMs / (goal > current ? ATTACK_MS : DECAY_MS))
}

/** Animates the beam on its host element. Returns a function that stops it and releases the source. */
export function registerVoiceBeam(
  element: HTMLElement,
  config: BeamConfig,
  source: BeamSource,
  onLevel?: (level: number) => void,
): () => void {
  const audio = attachBeamSource(source, config.sensitivity)
  const band = element.querySelector<HTMLCanvasElement>(':scope > [data-voice-beam-band]')
  const halo = element.querySelector<HTMLCanvasElement>(':scope > [data-voice-beam-band-halo]')
  // Falsy when there is no distortion, when the host carries `data-voice-warp`, or when it holds
  // no filter. The filter is then left alone.
  const warp = config.distortion > 0 && !('voiceWarp' in element.dataset) && element.querySelector('filter')
  // Read once, so a change of this setting takes effect at the next registration.
  const sways = !prefersReducedMotion()
  const write = (name: string, value: number, unit = '') =>
    element.style.setProperty(beamVar(name, config.id), value.toFixed(2) + unit)
  let levels: BeamLevels = { level: 0, bands: [], strength: 0 }
  let drawnAt = 0

  function draw(now: number): void {
    const heard = audio.sample()
    // After a pause, as in a hidden tab, the gap can be seconds long. The cap keeps that frame
    // from jumping straight to its goal.
    const elapsedMs = Math.min(100, now - drawnAt)
    const level = follow(levels.level, heard.level, elapsedMs)
    const bands = heard.bands.map((energy, index) => follow(levels.bands[index] ?? 0, energy, elapsedMs))
    levels = { level, bands, strength: 0.25 + 0.75 * level }
    // Reports the smoothed level, and does so even when the element has no size and nothing is
    // painted.
    onLevel?.(level)

    // Scaled by the level, so the glow stands still in silence.
    const sway = (phase: number) => (sways ? Math.sin(now / 700 + phase) * level : 0)
    const geometry = {
      cx: SWAY_PX * sway(0),
      w: 0.7 + 0.4 * level,
      mw: 1,
      h: 0.3 + 0.7 * level,
      lift: 0,
      corner: 0,
    }
    write('w', geometry.w)
    write('h', geometry.h)
    write('cx', geometry.cx, 'px')
    write('glow', levels.strength)
    BLOBS.forEach(({ x }, index) => {
      // Blobs share the bands in turn: with three bands, the fourth blob follows the first band
      // again.
      write(`l${index}`, 0.7 + 0.4 * bands[index % bands.length]! + 0.15 * sway(2.4 * index))
      write(`x${index}`, x + SWAY_PX * sway(1.7 * index), 'px')
    })

    const { clientWidth: width, clientHeight: height } = element
    if (width === 0 || height === 0) return
    const points = beamBandPoints(config, geometry, width, height)
    setBeamClipPaths(element, config.id, points, width, height)
    if (warp) fitBeamWarpFilter(warp, points, height)
    if (band && halo) paintBeamBand({ band, halo, width, height }, config, levels, points)
  }

  write('band-blur', bandBlurPx(config), 'px')
  write('band-halo-blur', 3 * bandBlurPx(config), 'px')
  // The next frame is requested before drawing, so `frame` holds the pending request and an error
  // in one draw does not end the loop.
  let frame = requestAnimationFrame(function tick(now) {
    frame = requestAnimationFrame(tick)
    if (now - drawnAt < FRAME_MS) return
    draw(now)
    drawnAt = now
  })
  return () => {
    cancelAnimationFrame(frame)
    audio.release()
  }
}
