/*
 * Loads the base styles and starts the renderer.
 */
import './styles/base.css';
import { startRenderer } from './shell/start.tsx';

startRenderer();
