/*
 * Maps screen names to functions that import their component, so that it is loaded only when
 * needed.
 */
import type { Screens } from '@/shell/routing/screen'

export default {
  FactoryProducts: () => import('./catalogue/FactoryProducts.vue'),
  BossBom: () => import('./bom/BomManage.vue'),
  RecipeEstimate: () => import('./estimate/RecipeEstimate.vue'),
  RecipeCorrection: () => import('./correction/RecipeCorrection.vue'),
} satisfies Screens
