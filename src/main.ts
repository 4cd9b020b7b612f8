import { createApp } from 'vue';
import App from './App.vue';
import { pinia } from './store';
import './styles/base.css';
import './styles/figures.css';

createApp(App).use(pinia).mount('#app');
// What the console and the tests take in hand; no release has it.
if (import.meta.env.DEV || import.meta.env.VITE_WIDGETS) void import('./workshop/inHand');
