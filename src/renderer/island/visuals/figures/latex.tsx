import 'katex/dist/katex.min.css'
import katex from 'katex'
import { useLayoutEffect, useRef } from 'react'

const MAX_LATEX_CHARS = 1000

/** A model wrote the source, so links, images and HTML commands stay off, and sizes and macros are bounded. */
const OPTIONS = { displayMode: true, trust: false, strict: false, maxSize: 8, maxExpand: 200 }

function typeset(latex: string, element: HTMLElement): boolean {
  if (latex.length > MAX_LATEX_CHARS) return false
  try {
    katex.render(latex.replace(/^\$+|\$+$/g, ''), element, OPTIONS)
    return true
  } catch {
    return false
  }
}

/** A typeset formula, or `fallback` as plain text when the source is malformed. */
export function Latex({ latex, fallback }: { latex: string; fallback: string }) {
  const element = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (!typeset(latex, element.current!)) element.current!.textContent = fallback
  }, [latex, fallback])
  return <div ref={element} />
}
