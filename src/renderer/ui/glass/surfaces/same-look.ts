import { isValidElement, type ReactElement, type ReactNode } from 'react'

const isPlain = (value: unknown) => value === null || !['object', 'function'].includes(typeof value)

function sameProps(a: ReactElement, b: ReactElement): boolean {
  const [before, after] = [a.props, b.props] as Record<string, unknown>[]
  return Object.keys({ ...before, ...after }).every((name) => {
    const [was, is] = [before![name], after![name]]
    if (name === 'children') return sameLook(was as ReactNode, is as ReactNode)
    // Handlers, refs and style objects are often made again for each render.
    return (name !== 'icon' && !isPlain(was) && !isPlain(is)) || Object.is(was, is)
  })
}

/** Whether two pieces of content look the same when they are rendered. */
export function sameLook(a: ReactNode, b: ReactNode): boolean {
  if (Object.is(a, b)) return true
  if (Array.isArray(a) && Array.isArray(b))
    return a.length === b.length && a.every((each, i) => sameLook(each, b[i]))
  if (!isValidElement(a) || !isValidElement(b)) return false
  return a.type === b.type && a.key === b.key && sameProps(a, b)
}
