import { coming, type Screens } from '@/shell/routing/screen'

export default {
  EnterpriseInfo: coming,
  Agreement: coming,
  About: coming,
  IndependentHelp: coming,
  IndependentFeedback: coming,
  TutorialHub: coming,
  IndependentGuide: coming,
} satisfies Screens
