/*
 * Keeps all that is drawn in one state object of slots and renders an element for each slot that
 * is filled. Events from the bridge reach that state through fillSlots, while FlightTrail, Sketch
 * and WindowPicker get the bridge or one of its sources and listen for themselves. The snowfall
 * also reports back: when its animation ends, endSnow empties its slot.
 */
import { useCallback, useEffect, useState } from 'react'
import type { SnowState } from '../../shared/overlay/snow/state.ts'
import { FlightTrail } from '../shared/flight-trail/flight-trail.tsx'
import { OverlayAgentCursor } from './agent-cursor.tsx'
import { AnnotationLayer } from './annotation-layer.tsx'
import { ExitFlight } from './exit-flight.tsx'
import { WindowPicker } from './picker/window-picker.tsx'
import { Ring } from './ring.tsx'
import { SettingsPointer } from './settings-pointer.tsx'
import { Sketch } from './sketch.tsx'
import { EMPTY_SLOTS, fillSlots, type OverlayBridge } from './slots.ts'
import { SnowfallOverlay } from './snow/snowfall.tsx'
import { StepCard } from './step-card/step-card.tsx'
import { SmokeTrail } from './trails/smoke-trail.tsx'

/** Draws what the main process sends, from back to front. */
export function Overlay({ bridge }: { bridge: OverlayBridge }) {
  const [{ ring, rings, trail, pointer, scene, card, cursor, snow, flight }, setSlots] = useState(EMPTY_SLOTS)

  // The children's effects run first, so those that subscribe by themselves are listening too.
  useEffect(() => {
    const unsubscribe = fillSlots(bridge, setSlots)
    // Comes after fillSlots, since an answer to this signal would otherwise find no listener for
    // the slots.
    bridge.overlayReady()
    return unsubscribe
  }, [bridge])

  // Empties the slot only while it holds the very state that ended, so a newer snowfall goes on.
  // The function must keep its identity, because SnowfallOverlay restarts its effect when onDone
  // changes.
  const endSnow = useCallback(
    (ended: SnowState) => setSlots((slots) => (slots.snow === ended ? { ...slots, snow: null } : slots)),
    [],
  )

  return (
    <>
      <FlightTrail source={bridge.onFlightTrail} className="jarn-overlay-flight-trail" />
      {ring && <Ring ring={ring.value} fading={ring.fading} />}
      {rings.map(({ value, fading }) => (
        <Ring key={`hl-${value.id}`} ring={value} fading={fading} />
      ))}
      {pointer && <SettingsPointer target={pointer} />}
      <Sketch source={bridge.onSketch} />
      <AnnotationLayer scene={scene} />
      {card && (
        <StepCard
          key={`${card.step}|${card.text}`}
          card={card}
          ring={card.ring ? (ring ?? rings.at(-1))?.value : undefined}
        />
      )}
      {cursor && <OverlayAgentCursor key={cursor.task} cursor={cursor} />}
      <WindowPicker overlay={bridge} />
      {flight && <ExitFlight key={flight.sentAt} flight={flight} />}
      {trail && trail.value.length > 1 && <SmokeTrail points={trail.value} fading={trail.fading} />}
      {snow && <SnowfallOverlay snow={snow} onDone={endSnow} />}
    </>
  )
}
