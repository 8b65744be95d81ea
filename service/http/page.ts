/*
 * Builds HTML pages as strings. The `html` template escapes the values put into it and returns an
 * `Html`, which another template inserts as it stands, so pieces can be nested without being
 * escaped twice. `page` wraps such a piece in the document with the shared styles and returns a
 * `Reply`, and the functions below it make simple pages of one card.
 */
import type { Reply } from './endpoint.ts'

/** Markup whose interpolated values have been escaped. */
export class Html {
  readonly text: string
  /**
   * Escapes nothing. The string is taken as finished markup, so outside values must go through
   * `html` instead.
   */
  constructor(text: string) {
    this.text = text
  }
}

/**
 * Keep this in step with the pattern in `markup`: a matched character without an entry would be
 * printed as "undefined". Attribute values in templates must stand in double quotes, the kind that
 * is escaped here.
 */
const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

/**
 * Arrays are joined without commas and undefined prints nothing, which suits an optional piece.
 * Null, false and 0 are printed as text, and the string "<b>" becomes "&lt;b&gt;".
 */
function markup(value: unknown): string {
  if (value instanceof Html) return value.text
  if (Array.isArray(value)) return value.map(markup).join('')
  return value === undefined ? '' : String(value).replace(/[&<>"]/g, (character) => ENTITIES[character]!)
}

/**
 * `String.raw` only interleaves the strings and the values here. It is given the processed
 * strings, so an escape such as \n in a template keeps its usual meaning.
 */
export const html = (strings: TemplateStringsArray, ...values: unknown[]) =>
  new Html(String.raw({ raw: strings }, ...values.map(markup)))

/**
 * `light-dark` picks the first or the second colour by the user's scheme, so a new colour variable
 * needs both.
 */
const STYLE = `
  :root {
    color-scheme: light dark;
    --ground: light-dark(#f4f3f0, #17171a);
    --card: light-dark(#ffffff, #222226);
    --ink: light-dark(#1d1c1a, #f1f0ee);
    --quiet: light-dark(#6a6862, #a3a19b);
    --line: light-dark(#dedcd6, #3a3a40);
    --accent: light-dark(#2f5fd0, #86a8ff);
    --on-accent: light-dark(#ffffff, #10131c);
    --alarm: light-dark(#b3261e, #ff9d94);
  }
  * { box-sizing: border-box }
  body { margin: 0; min-height: 100vh; background: var(--ground); color: var(--ink);
    font: 15px/1.5 system-ui, -apple-system, "Segoe UI", sans-serif }
  main { width: min(100% - 32px, 400px); margin: 0 auto; padding: 12vh 0 48px }
  main.wide { width: min(100% - 32px, 960px); padding-top: 40px }
  .card { background: var(--card); border: 1px solid var(--line); border-radius: 16px; padding: 28px;
    box-shadow: 0 8px 30px rgb(0 0 0 / 0.06) }
  h1 { margin: 0 0 6px; font-size: 21px; line-height: 1.3; letter-spacing: -0.01em }
  p { margin: 0 0 16px; color: var(--quiet) }
  p.note { color: var(--ink) }
  p.alarm { color: var(--alarm) }
  a { color: var(--accent) }
  label { display: block; margin-bottom: 12px; font-size: 13px; font-weight: 550 }
  label.tick { display: flex; gap: 8px; align-items: center; font-weight: 400 }
  input:not([type="checkbox"]) { display: block; width: 100%; margin-top: 4px; padding: 9px 12px;
    color: inherit; background: var(--ground); border: 1px solid var(--line); border-radius: 9px; font: inherit; font-weight: 400 }
  button, a.button { display: block; width: 100%; margin-top: 10px; padding: 10px 14px; border-radius: 9px;
    border: 1px solid var(--line); background: none; color: inherit; font: inherit; font-weight: 550;
    text-align: center; text-decoration: none; cursor: pointer }
  button.main, a.button { background: var(--accent); border-color: var(--accent); color: var(--on-accent) }
  :focus-visible { outline: 2px solid var(--accent); outline-offset: 2px }
  nav { display: flex; flex-wrap: wrap; gap: 6px 16px; margin: 4px 0 18px }
  nav a[aria-current] { color: inherit; font-weight: 600; text-decoration: none }
  form.search { display: flex; gap: 8px; margin-bottom: 18px }
  form.search input { margin: 0; background: var(--card) }
  form.search button { width: auto; margin: 0 }
  ul { list-style: none; margin: 0; padding: 0 }
  li { padding: 12px 0; border-top: 1px solid var(--line) }
  li:first-child { border-top: 0 }
  small, time { color: var(--quiet); font-size: 13px }
  pre { margin: 8px 0 0; padding: 12px; overflow: auto; background: var(--ground); border-radius: 9px; font-size: 12px }
`

export function page(title: string, content: Html, { status = 200, wide = false } = {}): Reply {
  // The styles are wrapped in `Html` because a style element does not decode entities, and
  // escaping would break the quotes around a font name. The title is a plain string and is
  // escaped. The empty `data:` icon spares a request for a favicon.
  const { text } = html`<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width, initial-scale=1">
    <link rel="icon" href="data:,">
    <title>${title}</title>
    <style>${new Html(STYLE)}</style>
  </head>
  <body><main class="${wide ? 'wide' : ''}">${content}</main></body>
</html>`
  // With `no-referrer` the browser does not pass the page's address on to the places it links to.
  return {
    status,
    headers: { 'content-type': 'text/html; charset=utf-8', 'referrer-policy': 'no-referrer' },
    body: text,
  }
}

/**
 * Both texts are escaped, so markup in them shows as typed.
 */
export const message = (title: string, text: string, status = 200) =>
  page(title, html`<div class="card"><h1>${title}</h1><p>${text}</p></div>`, { status })

/** The page for an expired mail link. */
export const deadLink = () =>
  message(
    'This link no longer works',
    'It was used before, or it is too old. Ask for a new one in Jarn.',
    410,
  )
