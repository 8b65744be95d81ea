/** Neither the world's names nor the user's projects reach the page. */
export const world = {
  worldNames: async (): Promise<string[]> => [],
  liveProjectNames: (): string[] => [],
}
