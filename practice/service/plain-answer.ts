/** What every ask gets while there is no model behind the service. */
export const plainAnswer = (ask: string) =>
  `You asked: “${ask.trim().slice(0, 200)}”. This is the practice service, so there is no real answer yet.`
