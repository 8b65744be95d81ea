import { cloneElement, createElement, isValidElement, type ReactNode } from 'react'
import { mergeProps, type Props } from './props.ts'

const BY_STATE = ['className', 'style', 'children']

/** Renders a part as `tag`, or as its author's `render` says. An element given there keeps its own properties. */
export function renderElement(tag: string, props: Props, render: unknown, state: object = {}): ReactNode {
  const resolved = { ...props }
  for (const name of BY_STATE)
    if (typeof resolved[name] === 'function')
      resolved[name] = (resolved[name] as (state: object) => unknown)(state)
  if (typeof render === 'function') return render(resolved, state)
  if (isValidElement<Props>(render)) return cloneElement(render, mergeProps(resolved, render.props))
  return createElement(tag, resolved)
}
