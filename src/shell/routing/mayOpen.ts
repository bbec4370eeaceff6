import { useRouter } from 'vue-router'
import { useUserStore } from '@/core/stores/user'
import { admits } from './access'

/** Tells whether this person may open an address: nobody is offered a way that ends at a guard. */
export function useMayOpen() {
  const router = useRouter()
  const user = useUserStore()
  return (address: string) => admits(router.resolve(address).meta, user)
}
