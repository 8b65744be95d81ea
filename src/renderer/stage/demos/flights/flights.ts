export interface Flight {
  airline: string
  leaves: string
  lands: string
  minutes: number
  /** Where the plane stops on the way. */
  via?: string
  /** In dollars, as is `bagFee`. */
  fare: number
  bagFee: number
}

/** In the order of the site, by departure. */
export const FLIGHTS: readonly Flight[] = [
  {
    airline: 'Southwest',
    leaves: '6:20 AM',
    lands: '11:05 AM',
    minutes: 405,
    via: 'Denver',
    fare: 198,
    bagFee: 45,
  },
  { airline: 'Delta', leaves: '7:00 AM', lands: '9:40 AM', minutes: 280, fare: 312, bagFee: 35 },
  { airline: 'United', leaves: '8:15 AM', lands: '10:50 AM', minutes: 275, fare: 224, bagFee: 40 },
  {
    airline: 'Delta',
    leaves: '11:30 AM',
    lands: '5:40 PM',
    minutes: 490,
    via: 'Salt Lake City',
    fare: 205,
    bagFee: 35,
  },
  { airline: 'United', leaves: '5:45 PM', lands: '8:25 PM', minutes: 280, fare: 276, bagFee: 40 },
]

const DOLLARS_PER_HOUR = 20

export const totalOf = ({ fare, bagFee }: Flight) => fare + bagFee

export const byTotal = (flights: readonly Flight[]) => flights.toSorted((a, b) => totalOf(a) - totalOf(b))

/** Returns the flight with the lowest price, and the one that is the best deal when time counts too. */
export function compareFlights(flights: readonly Flight[]): { cheapest: Flight; best: Flight } {
  const lowest = (cost: (flight: Flight) => number) =>
    flights.reduce((found, flight) => (cost(flight) < cost(found) ? flight : found))
  return {
    cheapest: lowest(totalOf),
    best: lowest((flight) => totalOf(flight) + (flight.minutes / 60) * DOLLARS_PER_HOUR),
  }
}

/** Such as "4 h 35 min". */
export function duration(minutes: number): string {
  const [hours, rest] = [Math.floor(minutes / 60), minutes % 60]
  return [hours && `${hours} h`, rest && `${rest} min`].filter(Boolean).join(' ')
}
