import { createPinia } from 'pinia'
import { createApp } from 'vue'
import App from '@/shell/App.vue'
import { appRouter } from '@/shell/router'
import '@/ui/theme.css'

createApp(App).use(createPinia()).use(appRouter).mount('#app')
