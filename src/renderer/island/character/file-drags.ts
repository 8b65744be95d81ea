/** Reports files that are dragged over the pill and dropped on it. Returns a function that stops listening. */
export function watchFileDrags(pill: HTMLElement, onHungry: (hungry: boolean) => void, onDrop: () => void) {
  const stop = new AbortController()
  /** Each element inside the pill reports its own enter and leave. */
  let depth = 0

  function listen(
    type: 'dragenter' | 'dragover' | 'dragleave' | 'drop',
    handle: (event: Event) => void,
  ): void {
    const ifFiles = (event: DragEvent) => {
      if (event.dataTransfer?.types.includes('Files')) handle(event)
    }
    pill.addEventListener(type, ifFiles, { signal: stop.signal })
  }

  function setDepth(next: number): void {
    depth = Math.max(0, next)
    onHungry(depth > 0)
  }

  listen('dragenter', () => setDepth(depth + 1))
  listen('dragleave', () => setDepth(depth - 1))
  listen('dragover', (event) => event.preventDefault())
  listen('drop', (event) => {
    event.preventDefault()
    setDepth(0)
    onDrop()
  })
  return () => stop.abort()
}
