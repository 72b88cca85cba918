"""DaVinci Resolve's scripting interface, as far as an import uses it.

The file that should be its library says how it behaves; the calls are kept beside that file.
"""

import json
import os
import time

LIBRARY = os.environ["RESOLVE_SCRIPT_LIB"]

with open(LIBRARY, encoding="utf-8") as file:
    behaviour = json.load(file)

calls = []


def keep(*call):
    calls.append(call)
    with open(LIBRARY + ".calls", "w", encoding="utf-8") as file:
        json.dump(calls, file)


class Item:
    def __init__(self, track, place):
        self.place = [track, place]

    def SetClipColor(self, color):
        keep("SetClipColor", self.place, color)
        if behaviour.get("refusesColors"):
            raise RuntimeError("no such colour")


class Timeline:
    def GetTrackCount(self, kind):
        return len(behaviour["tracks"]) if kind == "video" else 0

    def GetItemListInTrack(self, kind, track):
        count = behaviour["tracks"][track - 1]
        return [Item(track, place) for place in range(count)] if count else None

    def AddMarker(self, *marker):
        keep("AddMarker", *marker)


class MediaPool:
    def ImportTimelineFromFile(self, path, options):
        keep("ImportTimelineFromFile", path, options)
        return Timeline() if behaviour.get("imports", True) else None


class Project:
    def GetMediaPool(self):
        return MediaPool()

    def SetCurrentTimeline(self, timeline):
        keep("SetCurrentTimeline", isinstance(timeline, Timeline))


class ProjectManager:
    def LoadProject(self, name):
        keep("LoadProject", name)
        return Project() if behaviour.get("loads") else None

    def CreateProject(self, name):
        keep("CreateProject", name)
        return Project() if behaviour.get("creates", True) else None


class Resolve:
    def GetProjectManager(self):
        return None if behaviour.get("hidesProjects") else ProjectManager()


attempts = 0


def scriptapp(name):
    global attempts
    attempts += 1
    keep("scriptapp", name, attempts)
    return Resolve() if attempts > behaviour.get("startsAfter", 0) else None


if behaviour.get("isBroken"):
    raise ImportError("the library cannot be loaded")
if behaviour.get("hangs"):
    keep("hangs")
    time.sleep(3600)
time.sleep = lambda seconds: keep("sleep", seconds)
