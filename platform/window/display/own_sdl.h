// SDL of our own. It has one queue of events and one connection to the screen for all that share it, and the application may
// use it, too. What the display calls in its namespace is found here, before SDL's own declarations.
#pragma once

#include <SDL2/SDL.h>

namespace desktop {

void* FindInOwnSdl(const char* name);

#define CALL(name) inline auto name = reinterpret_cast<decltype(&::name)>(FindInOwnSdl(#name))
CALL(SDL_CreateRGBSurfaceWithFormatFrom);
CALL(SDL_CreateSystemCursor);
CALL(SDL_CreateWindow);
CALL(SDL_DestroyWindow);
CALL(SDL_EventState);
CALL(SDL_free);
CALL(SDL_FreeCursor);
CALL(SDL_FreeSurface);
CALL(SDL_GetClipboardText);
CALL(SDL_GetCurrentVideoDriver);
CALL(SDL_GetDisplayBounds);
CALL(SDL_GetDisplayUsableBounds);
CALL(SDL_GetGlobalMouseState);
CALL(SDL_GetKeyboardFocus);
CALL(SDL_GetNumVideoDisplays);
CALL(SDL_GetWindowFromID);
CALL(SDL_GetWindowID);
CALL(SDL_GetWindowPosition);
CALL(SDL_GetWindowSize);
CALL(SDL_GetWindowSurface);
CALL(SDL_Init);
CALL(SDL_MinimizeWindow);
CALL(SDL_PeepEvents);
CALL(SDL_PumpEvents);
CALL(SDL_PushEvent);
CALL(SDL_Quit);
CALL(SDL_RaiseWindow);
CALL(SDL_RestoreWindow);
CALL(SDL_SetClipboardText);
CALL(SDL_SetCursor);
CALL(SDL_SetHint);
CALL(SDL_SetTextInputRect);
CALL(SDL_SetWindowHitTest);
CALL(SDL_SetWindowIcon);
CALL(SDL_SetWindowModalFor);
CALL(SDL_SetWindowPosition);
CALL(SDL_SetWindowSize);
CALL(SDL_SetWindowTitle);
CALL(SDL_UpdateWindowSurface);
CALL(SDL_UpperBlit);
CALL(SDL_WaitEvent);
#undef CALL

}  // namespace desktop
