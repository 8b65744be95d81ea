/** Logs who takes what the user has just said. `npm run replay` reports it. */
export const noteTaker = (name: string): void => console.log(`[jarn-intake] taken by ${name}`)
