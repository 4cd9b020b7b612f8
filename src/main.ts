import { createApp } from 'vue';
import App from './App.vue';
import { installApp } from './core/app';
import { pinia } from './store';
import './styles/base.css';
import './styles/figures.css';

const app = createApp(App).use(pinia);
installApp(app);
app.mount('#app');
