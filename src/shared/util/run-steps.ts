/** Runs independent steps. A step that throws or rejects does not stop the others. */
export function runSteps(what: string, ...steps: (() => unknown)[]): void {
  for (const step of steps) void runStep(what, step)
}

async function runStep(what: string, step: () => unknown): Promise<void> {
  try {
    await step()
  } catch (error) {
    console.warn(`[jarn-desktop] ${what}: a step failed:`, error)
  }
}
