/*
 * Draws the island's shape and keeps the old view mounted for a moment while the new one arrives.
 * A changed mode is noticed during the render, where `leavingModeOf` decides which view lingers
 * and the pill is measured as the arriving view's starting box. Effects then record the view just
 * drawn, drop the leaving one after its time, and report the end of the entry pose. Sizes reach
 * the stylesheet as custom properties.
 */
import { type CSSProperties, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { type IslandMode, type IslandSafeArea, TOP_OVERSCAN } from '../../../shared/island/sizes.ts'
import { classNames } from '../../shared/class-names.ts'
import { TapFlash } from '../chips/tap-flash.tsx'
import { leavingModeOf, type MorphBox, slabMorphFrom } from './morph.ts'
import styles from './notch.module.css'
import { ANSWER_GAP, type Box } from './sizes.ts'
import type { Presence } from './view-state.ts'

/**
 * The leaving view is unmounted after this time, so a longer fade would be cut off.
 */
const VIEW_LINGER_MS = 320
/** Long enough for the main process to find the entry pose and show the window. */
const ENTRY_POSE_MS = 60

interface DrawnView {
  mode: IslandMode
  box: Box
  node: ReactNode
}

interface Morph {
  mode: IslandMode
  at: number
  /** The view that fades out, with the properties that it last had. */
  exit?: DrawnView
  /** The box that the answer card grows from. */
  arriveFrom?: MorphBox
}

interface NotchProps {
  view: DrawnView
  pill: Box
  safeArea: IslandSafeArea
  presence: Presence
  /** Each new value flashes the pill. */
  taps: number
  /** Lies above the views, like the character. */
  overlay?: ReactNode
  /**
   * Keep its identity stable: a new function while `presence` is 'entering' restarts the wait.
   */
  onEntered(): void
  onHover(over: boolean): void
}

const px = (value: number) => `${value}px`

/**
 * `offsetWidth` ignores transforms and the bounding rectangle includes them. A layout width of 200
 * against a measured 190 therefore means the pill is being scaled, and `live` is used instead of
 * the slab's box.
 */
function pillBoxNow(pill: HTMLElement): MorphBox {
  const live = { w: pill.offsetWidth, h: pill.offsetHeight }
  const slab = pill.querySelector('.notch-body--panel')?.getBoundingClientRect()
  return slabMorphFrom(pill.getBoundingClientRect(), slab, pill.offsetWidth, live)
}

/** The black shape and the view in it. CSS transitions morph the shape from wherever it currently is. */
export function Notch({ view, pill, safeArea, presence, taps, overlay, onEntered, onHover }: NotchProps) {
  const element = useRef<HTMLDivElement>(null)
  const drawn = useRef(view)
  const revealAt = useRef(0)
  const [morph, setMorph] = useState<Morph>({ mode: view.mode, at: 0 })
  const revealed = presence === 'shown' || presence === 'leaving'

  // During the render, so that the morph starts in the same frame as the new mode.
  if (morph.mode !== view.mode) {
    const now = performance.now()
    const leaving = leavingModeOf({
      previous: morph.mode,
      next: view.mode,
      exitMode: morph.exit?.mode,
      revealed,
      msSinceReveal: now - revealAt.current,
      msSinceSwitch: now - morph.at,
    })
    // `drawn` still holds the old mode's view, as the layout effect has not run for this render.
    // On a quick second switch the earlier leaving view stays instead: answer to panel, then to
    // question 50 ms later, keeps the answer fading and drops the panel.
    const exit = leaving && (leaving === morph.mode ? drawn.current : morph.exit)
    // Nothing is committed yet, so this measures the old shape, even partway through a transition.
    const arriveFrom = exit && element.current ? pillBoxNow(element.current) : undefined
    // React renders again at once with this state; the modes then match, so the branch does not
    // repeat.
    setMorph({ mode: view.mode, at: now, exit, arriveFrom })
  }

  // Runs after every commit, without dependencies, so a later switch finds the view with its
  // latest content and box.
  useLayoutEffect(() => {
    drawn.current = view
  })

  // Another switch clears the timer, giving its own leaving view the full time. `arriveFrom`
  // outlives `exit`, so the arriving view's `data-motion` does not change when the old view goes.
  useEffect(() => {
    if (!morph.exit) return
    const timer = setTimeout(() => setMorph({ ...morph, exit: undefined }), VIEW_LINGER_MS)
    return () => clearTimeout(timer)
  }, [morph])

  useEffect(() => {
    if (presence === 'shown') revealAt.current = performance.now()
    if (presence !== 'entering') return
    const timer = setTimeout(onEntered, ENTRY_POSE_MS)
    return () => clearTimeout(timer)
  }, [presence, onEntered])

  const { exit, arriveFrom } = morph
  // Views are keyed by mode, so two with the same mode would clash. When the user returns to a
  // view that is still leaving, the old `exit` matches the new mode for one render pass.
  const views = exit && exit.mode !== view.mode ? [exit, view] : [view]
  const sizes = {
    '--notch-top': px(safeArea.top),
    '--notch-half-width': px(safeArea.halfWidth),
    '--overscan': px(TOP_OVERSCAN),
    '--answer-gap': px(ANSWER_GAP),
    '--pill-w': px(pill.w),
    '--pill-h': px(pill.h),
    '--island-w': px(view.box.w),
    '--island-h': px(view.box.h),
    '--arrive-w': px(arriveFrom?.w ?? 0),
    '--arrive-h': px(arriveFrom?.h ?? 0),
    '--arrive-dx': px(arriveFrom?.dx ?? 0),
  } as CSSProperties

  // The key lets a leaving view keep its DOM and component state, while `inert` keeps clicks and
  // focus out of it.
  return (
    <main
      className={classNames('notch-root', presence === 'hidden' && 'notch-root--unrevealed', styles.root)}
      style={sizes}
      data-cutout={safeArea.halfWidth > 0}
    >
      <div
        ref={element}
        className={classNames('notch', presence === 'entering' && 'notch--enter', styles.notch)}
        data-mode={view.mode}
        data-presence={presence}
        onPointerEnter={() => onHover(true)}
        onPointerMove={() => onHover(true)}
        onPointerLeave={() => onHover(false)}
      >
        <div className={styles.shape} data-empty={pill.h === 0}>
          <TapFlash seq={taps} />
        </div>
        <div className={styles.stage}>
          {views.map((each) => (
            <div
              key={each.mode}
              className={classNames('notch-view', each !== view && 'notch-view-exit', styles.view)}
              style={{ width: each.box.w, height: each.box.h }}
              data-view={each.mode}
              data-motion={each === view ? arriveFrom && 'arrive' : 'leave'}
              inert={each !== view}
            >
              {each.node}
            </div>
          ))}
        </div>
        {overlay}
      </div>
    </main>
  )
}
