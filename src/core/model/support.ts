export type FeedbackType = 'feature' | 'problem' | 'other'

/** What somebody tells the operators, signed in or not. */
export interface Feedback {
  nickname: string
  phone: string | null
  content: string
  rating: number
  feedback_type?: FeedbackType
}
