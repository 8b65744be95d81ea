/*
 * Flattens the frame trees of both protocols into one kind of list. Each exported function
 * supplies a reader that picks the id, address, origin and children out of its protocol's node,
 * and flatten does the walk.
 */
import { asObject, textOr } from '../../../shared/util/json.ts'
import { listOf } from '../../../shared/util/present.ts'
import type { DomFrame } from './contract.ts'

/**
 * Counts the whole list, top frame included. Frames beyond it are left out.
 */
const MAX_FRAMES = 32

/** Empty for an address without a host. */
export function originOf(url: string): string {
  // The URL standard writes an opaque origin, such as that of about:blank, as the text "null".
  const origin = URL.parse(url)?.origin
  return origin && origin !== 'null' ? origin : ''
}

interface TreeNode {
  id: unknown
  url: string
  origin: string
  children: unknown
}

function flatten(root: unknown, read: (node: unknown) => TreeNode): DomFrame[] {
  const frames: DomFrame[] = []
  function visit(node: unknown, reference: string, parentFrameId?: string): void {
    const { id, url, origin, children } = read(node)
    // Returning here also skips the children, so a frame without an id takes its whole branch with
    // it.
    if (typeof id !== 'string' || !id || frames.length >= MAX_FRAMES) return
    // A frame whose origin is unknown is not marked as cross-origin, and neither is the top frame,
    // which has no reference.
    const crossOrigin = !!reference && !!origin && origin !== reference
    frames.push({ frameId: id, ...(parentFrameId && { parentFrameId }), url, origin, crossOrigin })
    // Frames are compared with the top one, not with their parent: a.test holding b.test holding
    // a.test gives false, true, false. If the top has no origin, the first frame below it that has
    // one becomes the reference for its own branch.
    for (const child of listOf(children)) visit(child, reference || origin, id)
  }
  visit(root, '')
  return frames
}

/** Lists a BiDi browsing context and those below it, each before its children. */
export const flattenContexts = (context: unknown): DomFrame[] =>
  flatten(context, (node) => {
    const { context: id, url: address, children } = asObject(node) ?? {}
    const url = textOr(address, '')
    return { id, url, origin: originOf(url), children }
  })

/** Lists a DevTools frame tree, each frame before its children. */
export const flattenFrames = (frameTree: unknown): DomFrame[] =>
  flatten(frameTree, (node) => {
    const { frame, childFrames: children } = asObject(node) ?? {}
    const { id, url: address, securityOrigin } = asObject(frame) ?? {}
    const url = textOr(address, '')
    // The origin that the browser reports goes before the one derived from the address.
    return { id, url, origin: originOf(textOr(securityOrigin, '')) || originOf(url), children }
  })
