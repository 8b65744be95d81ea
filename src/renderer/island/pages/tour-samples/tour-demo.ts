import { createContext, use } from 'react'

/** Whether the tour runs. The pages then show its samples in place of the user's own records. */
export const TourDemoContext = createContext(false)

export const useTourDemo = (): boolean => use(TourDemoContext)
