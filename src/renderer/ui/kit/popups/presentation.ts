/** "auto" makes a popup a bottom sheet on a narrow touch screen. */
export type Presentation = 'auto' | 'sheet'

const NARROW_TOUCH_SCREEN = '(max-width: 640px) and (pointer: coarse)'

export const presentsSheet = (presentation: Presentation | undefined) =>
  presentation === 'sheet' || (presentation === 'auto' && matchMedia(NARROW_TOUCH_SCREEN).matches)

/** Loads the code of the bottom sheet, which no page needs at its start. */
export const loadSheet = () => import('../sheet/present-sheet.ts')

/** Loads that code while the page is idle, where a sheet is likely. When that fails, the popup opens without it. */
export function preloadSheet(presentation: Presentation | undefined) {
  const isLikely = presentation === 'auto' && matchMedia('(pointer: coarse)').matches
  if (!isLikely && presentation !== 'sheet') return
  requestIdleCallback(() => {
    loadSheet().then(
      ({ prepareVariables }) => prepareVariables(),
      () => {},
    )
  })
}
