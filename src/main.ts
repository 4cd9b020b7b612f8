import { createApp } from 'vue';
import App from './App.vue';
import { pinia } from './store';
import './styles/base.css';
import './styles/figures.css';

// Records messages for the tests, which set VITE_WIDGETS; not in releases.
if (import.meta.env.VITE_WIDGETS) void import('./workshop/said');
// Doesn't start inside a frame: another site could hide the app there, and trick users into tapping its buttons.
if (self === top) createApp(App).use(pinia).mount('#app');
// Functions for the browser's console and for tests; not in releases.
if (import.meta.env.DEV || import.meta.env.VITE_WIDGETS) void import('./workshop/inHand');
