const isHidden = (el: Element) => el.ariaHidden === 'true' || el.hasAttribute('hidden')

/** The text that screen readers read from an element. Its own `hidden` attribute doesn't silence it. */
export function textOf(el: Element): string {
  if (el.ariaHidden === 'true') return ''
  const texts = [...el.childNodes].map((node) => {
    if (node instanceof Text) return node.data
    return node instanceof Element && !isHidden(node) ? textOf(node) : ''
  })
  return texts.join('')
}
