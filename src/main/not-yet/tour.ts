/** The tour of the island. Until it is built, no control is pointed out. */
export const tour = {
  tourTo: async () => false,
}
