import { createApp } from 'vue';
import App from './App.vue';
import { pinia } from './store';
import './styles/base.css';
import './styles/figures.css';

// No release has it.
if (import.meta.env.VITE_WIDGETS) void import('./workshop/said');
// In a frame of other people's it could lie unseen over their buttons, and take the taps.
if (self === top) createApp(App).use(pinia).mount('#app');
// What the console and the tests take in hand; no release has it.
if (import.meta.env.DEV || import.meta.env.VITE_WIDGETS) void import('./workshop/inHand');
