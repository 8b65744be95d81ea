/** Runs steps that don't depend on each other: one that fails, at once or later, keeps no other from its turn. */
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
