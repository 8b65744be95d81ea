/*
 * Holds the colours and extra shapes of each character as data for `figureMarkup`. The strings go
 * into its SVG unchanged, so they share the coordinates of the head, whose middle is at x 60, and
 * can use the custom property `--shade` that it sets. A class on a group lets it be found later:
 * `wobble` looks for `antenna`.
 */
import type { CharacterArt } from '../../../shared/character/catalog.ts'

/**
 * `figureMarkup` reads `shell` by position: the first colour starts the gradient, the second is at
 * 55 percent and the third ends it. The second and third also become `--base` and `--shade`. A
 * missing `behind` counts as an empty string, while `top` must be given even when empty.
 */
export interface Outfit {
  /** The shell's gradient, from top to bottom. */
  shell: [light: string, base: string, shade: string]
  /** The colour of the eyes and the mouth. */
  glow: string
  /** SVG drawn behind the head. */
  behind?: string
  /** SVG drawn over the head. */
  top: string
}

/**
 * Runs from y 32 up to 21. The bulb at y 18 with radius 5.5 reaches down to 23.5, so it overlaps
 * the upper end.
 */
const STALK = '<path d="M60 32V21" stroke="var(--shade)" stroke-width="3.4"/>'
const ANTENNA = `<g class="antenna">${STALK}<circle class="bulb" cx="60" cy="18" r="5.5"/><circle class="light" cx="60" cy="18" r="5.5"/><circle cx="58.2" cy="16.2" r="1.6" fill="#fff" fill-opacity=".8"/></g>`

/**
 * The record's type asks for an entry for every `CharacterArt`. Only outfits that draw `ANTENNA`
 * have a part for `wobble`; for the others that step does nothing, even for `flyingloop`, which
 * uses the bare stalk.
 */
export const OUTFITS: Readonly<Record<CharacterArt, Outfit>> = {
  talking: { shell: ['#dcebff', '#8db8ff', '#4f7df0'], glow: '#d8f6ff', behind: ANTENNA, top: '' },
  chilllooping: {
    shell: ['#dcfff1', '#7fe0bd', '#27a98a'],
    glow: '#e0fff4',
    top: `<g transform="rotate(-5 60 36)">
      <path d="M33 35h54" stroke="#18203c" stroke-width="3"/>
      <path d="M37 31h20v5q0 8-10 8t-10-8ZM63 31h20v5q0 8-10 8t-10-8Z" fill="#18203c"/>
      <path d="m43 38 4-4m22 4 4-4" stroke="#ff9f6b" stroke-width="2"/>
    </g>`,
  },
  vibe: {
    shell: ['#f0e6ff', '#b79bff', '#7a56ee'],
    glow: '#ffe3fb',
    top: `<path d="M22 60C22 36 38 24 60 24s38 12 38 36" fill="none" stroke="#ff6fae" stroke-width="6"/>
      <g fill="#ff6fae"><rect x="13" y="53" width="16" height="30" rx="8"/><rect x="91" y="53" width="16" height="30" rx="8"/></g>
      <path d="M19 61v10M101 61v10" stroke="#fff" stroke-opacity=".6" stroke-width="2.4"/>`,
  },
  learn: {
    shell: ['#fff4d6', '#ffcf6b', '#ee9a2b'],
    glow: '#fff6dc',
    top: `<path d="M42 28h36v10q-18 6-36 0Z" fill="#2b3768"/>
      <path d="m60 14 32 11-32 11-32-11Z" fill="#3c4b8c" stroke="#3c4b8c" stroke-width="2"/>
      <path d="m60 25-25 3v11" fill="none" stroke="#ff6b6b" stroke-width="2"/><circle cx="35" cy="41" r="3" fill="#ff6b6b"/>`,
  },
  prompt: {
    shell: ['#e4e8f0', '#a3adc2', '#5f6a85'],
    glow: '#8dffb8',
    behind: ANTENNA,
    top: '<path d="m54 35 4 3-4 3m7 0h5" fill="none" stroke="#27304a" stroke-width="2"/>',
  },
  rocket: {
    shell: ['#ffffff', '#eef1f8', '#aeb8d0'],
    glow: '#d8f6ff',
    behind: `<g class="flame"><path d="M48 92q0 14 12 22 12-8 12-22Z" fill="#ff8a3d"/><path d="M54 92q0 8 6 14 6-6 6-14Z" fill="#ffe27a"/></g>
      <path d="M30 78q-12 8-12 22l22-9ZM90 78q12 8 12 22l-22-9Z" fill="#ff5d5d"/>`,
    top: '<path d="M42 35q6-14 18-22 12 8 18 22-18-5-36 0Z" fill="#ff5d5d" stroke="#ff5d5d" stroke-width="2"/>',
  },
  flyingloop: {
    shell: ['#e0faff', '#7fd8f5', '#2b9fd8'],
    glow: '#e4fbff',
    behind: `${STALK}<g class="propeller"><ellipse cx="46" cy="19" rx="13" ry="3.6" fill="#ff6b6b"/><ellipse cx="74" cy="19" rx="13" ry="3.6" fill="#ffd24d"/></g>`,
    top: '<circle cx="60" cy="19" r="3.4" fill="#fff"/><path d="M48 33q12-13 24 0-12-3-24 0Z" fill="#ffd24d" stroke="#ffd24d" stroke-width="2"/>',
  },
  santajarn: {
    shell: ['#dcebff', '#8db8ff', '#4f7df0'],
    glow: '#d8f6ff',
    top: `<path d="M86 38C80 18 66 10 50 12c-13 2-22 10-26 19l14-4-3 11Z" fill="#ee4450"/>
      <path d="M34 41q26-12 52 0" fill="none" stroke="#fff" stroke-width="9"/><circle cx="22" cy="33" r="6" fill="#fff"/>`,
  },
}
