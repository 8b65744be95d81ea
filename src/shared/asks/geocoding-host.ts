/** The public place search. The main process fetches for a page only from hosts that it knows. */
export const GEOCODING_HOST = 'geocoding-api.open-meteo.com'
