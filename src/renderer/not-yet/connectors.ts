/** No service can be connected. */
export const serviceConnections = async () => []
