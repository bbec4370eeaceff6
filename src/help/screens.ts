/*
 * Maps the names of the help and information screens to functions that import each component when
 * called, with the keys checked against `Screens`.
 */
import { type Screens } from '@/shell/routing/screen'

export default {
  EnterpriseInfo: () => import('./enterprise/EnterpriseInfo.vue'),
  Agreement: () => import('./about/Agreement.vue'),
  About: () => import('./about/About.vue'),
  IndependentHelp: () => import('./centre/Help.vue'),
  IndependentFeedback: () => import('./feedback/Feedback.vue'),
  TutorialHub: () => import('./tutorials/TutorialHub.vue'),
  IndependentGuide: () => import('./guide/Guide.vue'),
} satisfies Screens
