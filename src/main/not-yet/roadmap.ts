/**
 * Offers a call to raise the roadmap's auth generation without effect.
 */
export const roadmap = { raiseRoadmapAuthGeneration() {} }
