/** The coding agents' sessions are never known. */
export const agentSessions = () => null
