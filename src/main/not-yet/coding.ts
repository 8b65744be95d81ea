export const coding = { devServerPlaces: () => [] }
