import { type PointerEvent, useEffect, useRef } from 'react'

/**
 * Keeps a block of the panel from shrinking while the pointer is on anything else there, which would then move under the
 * pointer. Put `ref` on the block and `onPointerOver` on the panel.
 */
export function useSteadyHeight(panelHovered: boolean) {
  const ref = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!panelHovered) ref.current!.style.minHeight = ''
  }, [panelHovered])

  function onPointerOver({ target }: PointerEvent): void {
    const block = ref.current!
    block.style.minHeight = block.contains(target as Node) ? '' : `${block.offsetHeight}px`
  }
  return { ref, onPointerOver }
}
