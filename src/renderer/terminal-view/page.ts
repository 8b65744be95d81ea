const head = document.getElementById('head')!
const tail = document.getElementById('tail')!

/** Called by the main process, because this page has no bridge. */
Object.assign(window, {
  __jarnHead(text: string): void {
    head.textContent = text
  },
  /** Replaces the text and shows its end. */
  __jarnTail(text: string): void {
    tail.textContent = text
    tail.scrollTop = tail.scrollHeight
  },
})
