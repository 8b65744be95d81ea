import type { Release } from '../kernel/events.ts'
import { perDocument } from '../kernel/per-document.ts'
import type { LayerEntry } from './layer-stack.ts'

interface OpenDialog {
  layer: LayerEntry
  /** Gets the number of dialogs that stand on top of each other above this one. */
  setStack(stack: number): void
  close(): void
}

const openDialogs = perDocument(() => new Map<LayerEntry, OpenDialog>())

/** The dialog that a layer was opened from, also by way of a menu in it. */
function parentOf(layer: LayerEntry): OpenDialog | undefined {
  const { parent } = layer
  return parent && (openDialogs().get(parent) ?? parentOf(parent))
}

const childrenOf = (dialog: OpenDialog) =>
  [...openDialogs().values()].filter(({ layer }) => parentOf(layer) === dialog)

const stackOf = (dialog: OpenDialog): number =>
  Math.max(0, ...childrenOf(dialog).map((child) => 1 + stackOf(child)))

function updateStacks() {
  for (const dialog of openDialogs().values()) dialog.setStack(stackOf(dialog))
}

/** Registers an open dialog among those that it was opened from and that are opened from it. */
export function openNestedDialog(dialog: OpenDialog) {
  openDialogs().set(dialog.layer, dialog)
  updateStacks()
  let isOpen = true
  const leave: Release = () => {
    if (!isOpen) return
    isOpen = false
    const children = childrenOf(dialog)
    openDialogs().delete(dialog.layer)
    for (const child of children) child.close()
    updateStacks()
  }
  return { isNested: parentOf(dialog.layer) !== undefined, leave }
}
