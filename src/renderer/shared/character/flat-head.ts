/*
 * Builds the character's head as SVG text from a shell, two side bars and cut-outs, in a view box
 * the size of the artboard.
 */
import { ARTBOARD } from './messages.ts'

export const SHELL = 'M25 66C25 43 39 30 60 30s35 13 35 36v7c0 15-11 21-35 21s-35-6-35-21Z'
export const SIDE_BARS =
  '<rect x="17" y="56" width="11" height="24" rx="5.5"/><rect x="92" y="56" width="11" height="24" rx="5.5"/>'

export const svgMarkup = (attributes: string, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${ARTBOARD.w} ${ARTBOARD.h}" aria-hidden="true" ${attributes}>${content}</svg>`

/** Returns the head in one flat colour, with the eyes and the mouth cut out. */
export function flatHeadMarkup(color: string): string {
  // `x` is the eye's left edge: 42 and 69 give 42–51 and 69–78, mirrored around 60.
  const eye = (x: number) => `M${x} 59a4.5 4.5 0 0 1 9 0v7a4.5 4.5 0 0 1-9 0Z`
  const mouth = 'M52 76h16q-1 7-8 7t-8-7Z'
  // Under `evenodd`, outlines lying inside the shell become holes, so they need no colour of their
  // own.
  return svgMarkup(
    `fill="${color}"`,
    `${SIDE_BARS}<path fill-rule="evenodd" d="${SHELL}${eye(42)}${eye(69)}${mouth}"/>`,
  )
}
