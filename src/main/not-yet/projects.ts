/** The plans of the user's projects, and the project that a path belongs to. */
export const projects = {
  getPlans: () => null,
  announcePlans() {},
  projectRootOf: () => '',
}
