/** What the character will do beside standing there. */
export const character = {
  ensureCharacterFollow() {},
  setOutlineCompanionPosition() {},
  exitTextInputMode() {},
  setCharacterEngaged() {},
  isTaskRecentlyActive: () => false,
}
