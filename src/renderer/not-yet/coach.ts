/** No walkthrough, tour or drawing ever runs. */
export const coach = {
  startGuide: () => false,
  takeSteer: () => false,
  resolveStepNext: () => false,
  holdSessionEndForExplanation: () => false,
}
