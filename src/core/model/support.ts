export type FeedbackType = 'feature' | 'problem' | 'other'

/** Feedback to the platform's operators, from users who may be signed out. */
export interface Feedback {
  nickname: string
  phone: string | null
  content: string
  rating: number
  feedback_type?: FeedbackType
}
