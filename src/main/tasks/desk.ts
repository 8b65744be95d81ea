/** Background work never gets a display of its own, and never acts in the windows that the user has open. */
export const desk = {
  isDeskDisplayId: () => false,
  backgroundMutationEnabled: () => false,
}
