/** Makes the second click of a double click. Its time doesn't depend on how long the test has taken since the first. */
export function secondClickOn(element: Element, { slow = false } = {}): void {
  const click = new MouseEvent('click', { detail: 2, bubbles: true, cancelable: true })
  Object.defineProperty(click, 'timeStamp', { value: slow ? performance.now() + 2000 : 1 })
  element.dispatchEvent(click)
}
