/*
 * Builds the character's whole picture as one SVG string from an outfit's colours and extra
 * shapes. `figureMarkup` joins them with the gradients, the face and the signs that all outfits
 * share. The eyes and the mouth are still empty paths in the result: `createFigure` inserts the
 * markup, then gives them their shapes and sets the classes and attributes for the style sheet.
 */
import { SHELL, SIDE_BARS, svgMarkup as svg } from '../../shared/character/flat-head.ts'
import css from './figure.css?inline'
import type { Outfit } from './outfits.ts'

/**
 * Runs from x 32 to 88 and y 46 to 87, symmetric about x 60. The eyes, placed at 48 and 72, and
 * the mouth at 60 lie within it, so a new outline must leave them room.
 */
const VISOR = 'M32 65c0-13 9-19 28-19s28 6 28 19v4c0 13-8 18-28 18s-28-5-28-18Z'
/**
 * A four-pointed star around the origin that reaches 7 units each way, so `translate` sets its
 * middle and `scale` its size: at 1.3 it reaches 9.1.
 */
const SPARKLE = 'M0-7Q1-1 7 0 1 1 0 7-1 1-7 0-1-1 0-7Z'

/**
 * Also centred on the origin. In the group moved to (100, 25) it covers x 84 to 116 and y 15 to
 * 35.
 */
const BUBBLE = '<rect class="bubble" x="-16" y="-10" width="32" height="20" rx="10"/>'

/** The signs around the head. The style sheet shows each for its own face or activity. */
const SIGNS = `
  <g class="sign waves">
    <path d="M11 59q-4 9 0 18M109 59q4 9 0 18"/><path class="outer" d="M5 55q-6 13 0 26M115 55q6 13 0 26"/>
  </g>
  <g transform="translate(100 25)">
    <g class="sign dots">${BUBBLE}<circle cx="-8" r="2.7"/><circle r="2.7"/><circle cx="8" r="2.7"/></g>
    <g class="sign query">
      <circle class="bubble" r="12"/><path d="M-4-3.5a4.2 4.2 0 1 1 6.2 3.7Q0 1.2 0 3M0 7.2v.1"/>
    </g>
    <g class="sign alert"><circle r="11"/><path d="M0-5.5v6M0 5.5v.1"/></g>
    <g class="sign caret">${BUBBLE}<path d="m-8-4 5 4-5 4"/><path class="cursor" d="M2 4h7"/></g>
    <g class="sign compass"><circle class="bubble" r="12"/><path class="needle" d="m0-7.5 5.5 13L0 2.5l-5.5 3Z"/></g>
    <g class="sign sleep"><path d="M-8 3h7l-7 8h7"/><path d="M3-12h9L3-2h9"/></g>
  </g>
  <g class="sign sparkles">
    <g transform="translate(15 36)"><path d="${SPARKLE}"/></g>
    <g transform="translate(104 30) scale(1.3)"><path d="${SPARKLE}"/></g>
    <g transform="translate(107 94) scale(.8)"><path d="${SPARKLE}"/></g>
  </g>
  <g class="sign book">
    <path class="cover" d="M35 92q14-1 25 4 11-5 25-4v19q-14-1-25 4-11-5-25-4Z"/>
    <path class="pages" d="M38 89q13-1 22 5 9-6 22-5v18q-13-1-22 4.5-9-5.5-22-4.5Z"/>
    <path class="lines" d="M60 94v17M43 95q6 .3 12 3M43 100.5q6 .3 12 3M77 95q-6 .3-12 3M77 100.5q-6 .3-12 3"/>
  </g>
  <g class="sign keys">
    <rect class="bubble" x="31" y="99" width="58" height="15" rx="5"/>
    <path d="M39 104.5h42M50 109.5h20"/>
    <circle class="hand" cx="44" cy="99" r="5.5"/><circle class="hand" cx="76" cy="99" r="5.5"/>
  </g>`

/** Returns the character as one SVG document. It carries its styles, so that it also draws as an image. */
export function figureMarkup({ shell: [light, base, shade], glow, behind = '', top }: Outfit): string {
  // Later parts cover earlier ones: `behind`, the side bars, the shell, the visor with the face,
  // then `top`. `SIGNS` stays outside `.body`, so movements of the body don't carry it along. The
  // right eye is mirrored, so one tilted shape serves both: at -20 degrees they lean in opposite
  // directions.
  return svg(
    `class="figure" style="--base:${base};--shade:${shade};--glow:${glow}"`,
    `<style>${css}</style>
    <defs>
      <linearGradient id="shell" x1=".3" y1="0" x2=".6" y2="1">
        <stop stop-color="${light}"/><stop offset=".55" stop-color="${base}"/><stop offset="1" stop-color="${shade}"/>
      </linearGradient>
      <linearGradient id="visor" x2="0" y2="1">
        <stop stop-color="#0b1230"/><stop offset="1" stop-color="#1c2a5c"/>
      </linearGradient>
    </defs>
    <g class="body"><g class="head">
      ${behind}
      <g fill="${shade}">${SIDE_BARS}</g>
      <path d="M21.5 61.5v8M98.5 61.5v8" stroke="#fff" stroke-opacity=".4" stroke-width="2"/>
      <path d="${SHELL}" fill="url(#shell)"/>
      <path d="M35 45q6-8 16-9.5" fill="none" stroke="#fff" stroke-opacity=".7" stroke-width="3"/>
      <g class="visor">
        <path d="${VISOR}" fill="url(#visor)"/>
        <path d="M38 56q4-5.5 14-6" fill="none" stroke="#fff" stroke-opacity=".14" stroke-width="2.4"/>
      </g>
      <g class="face"><g class="gaze">
        <g class="cheeks"><ellipse cx="41.5" cy="75" rx="4.2" ry="2.6"/><ellipse cx="78.5" cy="75" rx="4.2" ry="2.6"/></g>
        <g transform="translate(60 64)"><g class="eyes">
          <g transform="translate(-12)"><path class="eye"/></g>
          <g transform="translate(12) scale(-1 1)"><path class="eye"/></g>
        </g></g>
        <g transform="translate(60 76.5)"><path class="mouth"/></g>
        <path class="sign tear" d="M75 70q4 6 0 7.5-4-1.5 0-7.5Z"/>
      </g></g>
      ${top}
    </g></g>
    ${SIGNS}`,
  )
}
