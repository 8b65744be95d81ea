/** Answers that a developer has prepared. */
export const stagedAnswers = { takeStagingGrant: () => false }
