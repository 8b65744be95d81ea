/** Improves prompts for coding tools. */
export const enhance = {
  runEnhance: async () => ({ success: false }),
}
