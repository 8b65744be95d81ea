/** The hosted judge, which picks nothing. */
export const verdicts = { judgeLane: async () => ({ status: 'unconfigured', mode: 'off', answers: {} }) }
