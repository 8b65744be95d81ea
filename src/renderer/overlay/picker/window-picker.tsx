/*
 * Puts up an offer of windows to click and sends the choice to the main process. A new offer
 * resets the selection and brings one button for each target, laid over a drawing that dims and
 * outlines the windows. Clicks change the local set and are reported at once, and a selection that
 * comes from the main process replaces the set. The targets run from front to back, and the
 * stacking, the masks and the placing of labels all depend on that order.
 */
import { useEffect, useRef, useState } from 'react'
import type { createJarnOverlay } from '../../../preload/jarn-overlay.ts'
import type { PickOffer, PickTarget } from '../../../shared/ipc/workspaces.ts'
import { countOf } from '../../../shared/util/words.ts'
import type { AppKey } from '../../../shared/workspaces/workspaces.ts'
import { BareButton } from '../../ui/kit/controls/button.tsx'
import { labelPlace } from './label-place.ts'

const LINE = 3

/**
 * SVG centres a stroke on its path, so an inset of half the line keeps the outline inside the
 * window. The corner radius shrinks with it: an inset of 1.5 gives 8.5.
 */
const shapeOf = ({ x, y, w, h }: PickTarget, inset = 0) => ({
  x: x + inset,
  y: y + inset,
  width: w - 2 * inset,
  height: h - 2 * inset,
  rx: 10 - inset,
})

interface LayersProps {
  targets: PickTarget[]
  chosen: ReadonlySet<AppKey>
  /** The application under the pointer. */
  pointed: AppKey | null
}

/**
 * Dims all but the chosen windows and outlines them all. Each mask paints the windows from back to front, so
 * that what is covered on the screen is covered here.
 */
function Layers({ targets, chosen, pointed }: LayersProps) {
  const backToFront = targets.toReversed()
  // The black fill wipes out the outlines of windows further back. Targets that fail isShown are
  // painted too, with a black stroke, because they still cover what lies behind them.
  const outlines = (isShown: (target: PickTarget) => boolean) =>
    backToFront.map((target) => (
      <rect
        key={target.id}
        {...shapeOf(target, LINE / 2)}
        fill="#000"
        stroke={isShown(target) ? '#fff' : '#000'}
        strokeWidth={LINE}
      />
    ))
  const full = { width: '100%', height: '100%' }
  return (
    <svg className="layers" aria-hidden="true">
      <mask id="dimmed">
        <rect {...full} fill="#fff" />
        {backToFront.map((target) => {
          // The darker the grey in the mask, the less of the dim layer comes through, so the
          // pointed windows are dimmed less than the others and the chosen ones not at all.
          const light = target.key === pointed ? '#777' : '#ccc'
          return <rect key={target.id} {...shapeOf(target)} fill={chosen.has(target.key) ? '#000' : light} />
        })}
      </mask>
      <mask id="outlined">{outlines(({ key }) => !chosen.has(key))}</mask>
      <mask id="chosen">{outlines(({ key }) => chosen.has(key))}</mask>
      <rect className="dim" {...full} mask="url(#dimmed)" />
      <rect className="outline" {...full} mask="url(#outlined)" />
      <rect className="outline chosen" {...full} mask="url(#chosen)" />
    </svg>
  )
}

interface WindowPickerProps {
  overlay: ReturnType<typeof createJarnOverlay>
}

/** Lets the user click the windows that belong to a workspace. */
export function WindowPicker({ overlay }: WindowPickerProps) {
  const [offer, setOffer] = useState<PickOffer | null>(null)
  const [chosen, setChosen] = useState<ReadonlySet<AppKey>>(new Set())
  const [pointed, setPointed] = useState<AppKey | null>(null)
  const picker = useRef<HTMLElement>(null)

  useEffect(() => {
    const stops = [
      overlay.onWorkspacePick((next) => {
        // The component stays mounted between offers, so what is left of the last one has to go.
        setChosen(new Set())
        setPointed(null)
        setOffer(next)
      }),
      overlay.onWorkspacePickSelection(({ apps }) => setChosen(new Set(apps))),
      overlay.onWorkspacePickHide(() => setOffer(null)),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [overlay])

  useEffect(() => {
    if (!offer) return
    // The section needs the focus for its key handler to hear Enter and Escape, and it exists only
    // once an offer is rendered.
    picker.current?.focus()
    // Running out of time just hides the picker and sends no result. A new offer stops the old
    // timer through the cleanup.
    const timer = setTimeout(() => setOffer(null), offer.ttlMs)
    return () => clearTimeout(timer)
  }, [offer])

  if (!offer) return null
  const { targets, bar } = offer

  function toggle(key: AppKey): void {
    const selected = !chosen.has(key)
    // Builds a new set, as React would skip the render for the same object. Targets that share a
    // key change together.
    setChosen(selected ? new Set([...chosen, key]) : new Set([...chosen].filter((other) => other !== key)))
    overlay.workspacePickToggle({ key, selected })
  }
  // Neither cancel nor finish clears the offer here; the picker stays until the hide event or the
  // timer.
  const cancel = () => overlay.workspacePickDone({ apps: [], cancelled: true })
  const finish = () => {
    if (chosen.size > 0) overlay.workspacePickDone({ apps: [...chosen] })
  }

  return (
    <section
      ref={picker}
      className="picker"
      aria-label="Choose the windows of the workspace"
      tabIndex={-1}
      onKeyDown={(event) => {
        // On a button of the bar, Enter presses that.
        const isEnter = event.key === 'Enter' && !(event.target as Element).closest('.bar')
        if (!isEnter && event.key !== 'Escape') return
        // Keeps Enter on a focused window button from clicking it as well, so there it saves
        // instead of toggling.
        event.preventDefault()
        if (isEnter) finish()
        else cancel()
      }}
    >
      <Layers targets={targets} chosen={chosen} pointed={pointed} />
      {targets.map((target, at) => {
        const { id, key, app, x, y, w, h } = target
        // Only the targets before this one lie in front of it, so the first always gets its upper
        // left corner.
        const label = labelPlace(target, targets.slice(0, at))
        return (
          <BareButton
            key={id}
            className="window"
            aria-pressed={chosen.has(key)}
            aria-label={app}
            style={{ left: x, top: y, width: w, height: h, zIndex: targets.length - at }}
            onClick={() => toggle(key)}
            onPointerEnter={() => setPointed(key)}
            onPointerLeave={() => setPointed(null)}
          >
            {label && (
              <span className="label" style={{ left: label.x, top: label.y }}>
                {app}
              </span>
            )}
          </BareButton>
        )
      })}
      <div className="area" style={{ left: bar.x, top: bar.y, width: bar.w, height: bar.h }}>
        <div className="bar">
          <p role="status">
            {chosen.size === 0
              ? 'Click the windows that belong together'
              : `${countOf(chosen.size, 'app')} chosen`}
          </p>
          <BareButton onClick={cancel}>
            Cancel <kbd>esc</kbd>
          </BareButton>
          <BareButton className="main" disabled={chosen.size === 0} onClick={finish}>
            Save <kbd>⏎</kbd>
          </BareButton>
        </div>
      </div>
    </section>
  )
}
