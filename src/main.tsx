import '@fontsource-variable/inter/wght.css';
import './widgets/look/scale.css';
import './widgets/look/ground.css';
import './settings/themes/themes.css';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { RootApp } from './RootApp';

const page = document.getElementById('root');
if (page)
  createRoot(page).render(
    <StrictMode>
      <RootApp />
    </StrictMode>,
  );
