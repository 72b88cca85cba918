/** Class names of what several footage and song screens draw alike. */
export { default as footageCardStyles } from './footage-card.module.css';
export { default as loaderStyles } from './loader.module.css';
export { default as shimmerStyles } from './shimmer.module.css';
