#pragma once

class CPreferences;

/// Fills the makers and their predefined printers, from which the operator creates configured ones.
/// Running it again changes nothing.
void FillPredefinedPrinterTable(CPreferences&);
