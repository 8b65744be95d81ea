import { on, type Release, releaseAll } from '../kernel/events.ts'

const INSET = '--keyboard-inset'
/** The least distance between a focused field and the edge of what is visible. */
const FIELD_MARGIN = 16
/** A zoomed page also has a smaller visual viewport. */
const LEAST_INSET = 1

/** Scrolls the focused field of a sheet into the part that the keyboard leaves visible. */
function revealFocused(sheet: HTMLElement) {
  const field = sheet.ownerDocument.activeElement
  if (!field || field === sheet || !sheet.contains(field)) return
  const [area, { top, bottom }] = [sheet.getBoundingClientRect(), field.getBoundingClientRect()]
  const below = bottom + FIELD_MARGIN - area.bottom
  const above = top - FIELD_MARGIN - area.top
  if (below > 0) sheet.scrollBy({ top: below })
  else if (above < 0) sheet.scrollBy({ top: above })
}

/** Keeps a sheet above the on-screen keyboard. `onChange` places the sheet again. */
export function followKeyboard(sheet: HTMLElement, onChange: () => void): Release {
  const win = sheet.ownerDocument.defaultView!
  const viewport = win.visualViewport
  if (!viewport) return () => {}
  let inset = 0
  function update() {
    const { height, offsetTop, scale } = viewport!
    const covered = scale === 1 ? Math.round(win.innerHeight - height - offsetTop) : 0
    const next = covered < LEAST_INSET ? 0 : covered
    if (next === inset) return
    inset = next
    sheet.style.setProperty(INSET, `${inset}px`)
    onChange()
    revealFocused(sheet)
  }
  update()
  return releaseAll([
    on(viewport, 'resize', update),
    on(viewport, 'scroll', update),
    () => void sheet.style.removeProperty(INSET),
  ])
}
