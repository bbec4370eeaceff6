/** Choices for how piecework on a product is paid: by quantity or by weight. */
export const PRICE_MODES = [
  { value: 'per_piece' as const, label: '按数量' },
  { value: 'per_weight' as const, label: '按计量' },
]
