// The scripts that the debugging bridge runs in a frame. Each evaluates to JSON text.
import { jsonCallOf } from './call.ts'
import clickNode from './in-page/entries/click-node.ts?page-script'
import fillNode from './in-page/entries/fill-node.ts?page-script'
import frameSnapshot from './in-page/entries/frame-snapshot.ts?page-script'
import probeNode from './in-page/entries/probe-node.ts?page-script'

/**
 * The defaults are empty strings because JSON drops undefined values, and so the script gets all
 * three keys.
 */
export const buildProbeNodeJs = (nodeId = '', selector = '', frameId = 'main'): string =>
  jsonCallOf(probeNode, { nodeId, selector, frameId })

export const buildClickNodeJs = (nodeId = '', selector = ''): string =>
  jsonCallOf(clickNode, { nodeId, selector })

export const buildFillNodeJs = (nodeId = '', selector = '', text = ''): string =>
  jsonCallOf(fillNode, { nodeId, selector, text })

/**
 * Has no defaults, so each caller sets its own limits.
 */
export const buildFrameSnapshotJs = (frameId: string, maxNodes: number, maxDepth: number): string =>
  jsonCallOf(frameSnapshot, { frameId, maxNodes, maxDepth })
