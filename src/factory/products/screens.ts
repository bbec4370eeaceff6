import type { Screens } from '@/shell/routing/screen'

export default {
  FactoryProducts: () => import('@/factory/products/catalogue/FactoryProducts.vue'),
  BossBom: () => import('@/factory/products/bom/BomManage.vue'),
  RecipeEstimate: () => import('@/factory/products/estimate/RecipeEstimate.vue'),
  RecipeCorrection: () => import('@/factory/products/correction/RecipeCorrection.vue'),
} satisfies Screens
