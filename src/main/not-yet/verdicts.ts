const abstain = async () => ({ status: 'not_configured', mode: 'off', answers: {} })

/** The hosted judge, which picks nothing. A script or command that needs it is put to the user. */
export const verdicts = {
  judgeLane: async () => ({ status: 'unconfigured', mode: 'off', answers: {} }),
  runVerdict: abstain,
  buildScriptState: () => null,
}
