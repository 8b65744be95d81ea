import 'katex/dist/katex.min.css'
import katex from 'katex'
import { useLayoutEffect, useRef } from 'react'

const MAX_LATEX_CHARS = 1000

/** A model wrote the source, so links, images and HTML commands stay off, and sizes and macros are bounded. */
const OPTIONS = { displayMode: true, trust: false, strict: false, maxSize: 8, maxExpand: 200 }

// The options do not bound these two, with which a short source can hang the page.
/** A macro can multiply its argument with each expansion. Internal commands, which have an "@", can define one. */
const DEFINES_MACRO = /\\(?:[egx]?def|(?:future)?let|(?:new|renew|provide)command)(?![a-z])|\\[a-z]*@/i
/** "alignat" allocates any number of columns, and a name that is not plain letters could expand to it. */
const UNSAFE_ENVIRONMENT = /\\begin(?!\s*\{(?!align(?:ed)?at)[a-z]+\*?\})/i

function typeset(latex: string, element: HTMLElement): boolean {
  if (latex.length > MAX_LATEX_CHARS || DEFINES_MACRO.test(latex) || UNSAFE_ENVIRONMENT.test(latex))
    return false
  try {
    katex.render(latex.replace(/^(?:\$+|\\\[)|(?:\$+|\\\])$/g, ''), element, OPTIONS)
    return true
  } catch {
    return false
  }
}

/** A typeset formula, or `fallback` as plain text when the source is malformed or refused. */
export function Latex({ latex, fallback }: { latex: string; fallback: string }) {
  const element = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (!typeset(latex, element.current!)) element.current!.textContent = fallback
  }, [latex, fallback])
  return <div ref={element} />
}
