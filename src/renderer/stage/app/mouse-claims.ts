/** Takes the mouse while the scene wants it, or while the pointer is over a control. */
export function createMouseClaims(setInteractive: (on: boolean) => void) {
  let byScene = false
  let controls = 0

  // Sent also when nothing changed here: the window passes clicks through again after its size has changed.
  const update = () => setInteractive(byScene || controls > 0)

  return {
    setByScene(on: boolean): void {
      byScene = on
      update()
    },
    /** Returns a function that ends the claim. */
    claim(): () => void {
      controls += 1
      update()
      let isOver = false
      return () => {
        if (!isOver) controls -= 1
        isOver = true
        update()
      }
    },
  }
}
