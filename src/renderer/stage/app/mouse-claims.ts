/** Takes the mouse while the scene wants it, or while the pointer is over a control. */
export function createMouseClaims(setInteractive: (on: boolean) => void) {
  let byScene = false
  let controls = 0
  let sent: boolean | undefined

  function update(): void {
    const on = byScene || controls > 0
    if (on === sent) return
    sent = on
    setInteractive(on)
  }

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
