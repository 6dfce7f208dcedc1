#pragma once

/// Gives the system back what the process has freed. The allocator keeps it otherwise, and with several platforms open
/// all day that is gigabytes. Takes some milliseconds: for the end of work on large meshes.
void ReturnFreeMemory();
